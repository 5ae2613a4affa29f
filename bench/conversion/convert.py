"""The conversion of the benchmark as anybody would write it in Python: convert.py INPUT OUTPUT"""
import sys
from datetime import date

with open(sys.argv[1], encoding="cp1252", newline="") as source, \
        open(sys.argv[2], "w", encoding="cp1252", newline="") as target:
    for line in source:
        code = line[0:8]
        name = line[8:38].strip()
        city = line[38:58].strip().upper()
        day = date(int(line[62:66]), int(line[60:62]), int(line[58:60]))
        amount = int(line[66:78]) / 100
        target.write(f"@BEGIN_PAGE NOTA\r\n{code}\r\n{name}\r\n{city}\r\n{day.day:02}{day.month:02}{day.year:04}\r\n{amount:.6f}\r\n@END_PAGE\r\n")
