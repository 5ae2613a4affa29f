"""Draws the reference page with ReportLab, its fixed part as a form: page.py PAGES FILE, or page.py DATAFILE FILE"""
import io
import os
import sys

from reportlab.lib.utils import ImageReader
from reportlab.pdfgen.canvas import Canvas

DOT = 72 / 600
HEIGHT = 7016
WIDTHS = open(os.path.join(os.path.dirname(__file__), "code128.txt")).read().split()


def bars(text):
    codes = [104] + [ord(c) - 32 for c in text]
    codes += [(codes[0] + sum(i * code for i, code in enumerate(codes))) % 103, 106]
    x = 300
    for i, width in enumerate("".join(WIDTHS[code] for code in codes)):
        if i % 2 == 0:
            yield x, 6 * int(width)
        x += 6 * int(width)


def y(dots):
    return (HEIGHT - dots) * DOT


def fixed(page, picture):
    page.beginForm("fixed")
    page.setLineWidth(6 * DOT)
    for i in range(20):
        page.rect(180 * DOT, y(400 + 300 * i + 190), 4600 * DOT, 190 * DOT)
    for i in range(10):
        page.line(180 * DOT, y(6400 + 20 * i), 4780 * DOT, y(6400 + 20 * i))
    page.drawImage(picture, 180 * DOT, y(380), 600 * DOT, 300 * DOT)
    page.setFont("Helvetica", 8)
    for k in range(30):
        page.drawString((200 + k % 3 * 1500) * DOT, y(480 + k // 3 * 600), "Legenda %d" % k)
    page.endForm()


def pages(source):
    """The 30 texts and the code of each page, made up or read from a data file."""
    if source.isdigit():
        for number in range(int(source)):
            yield ["Campo %d valor %d" % (k, number * k) for k in range(30)] + ["Lumivarta%08d" % number]
        return
    values = []
    for line in open(source, encoding="cp1252"):
        line = line.rstrip("\n")
        if line == "@END_PAGE":
            yield values
        elif line.startswith("@BEGIN_PAGE"):
            values = []
        else:
            values.append(line)


canvas = Canvas(sys.argv[2], pagesize=(4961 * DOT, HEIGHT * DOT), pageCompression=1)
dots = bytes(part for row in range(100) for x in range(200) for part in (x, 2 * row, (x + row) % 256))
fixed(canvas, ImageReader(io.BytesIO(b"P6 200 100 255\n" + dots)))
for values in pages(sys.argv[1]):
    canvas.doForm("fixed")
    for k in range(30):
        canvas.setFont(*(("Courier", 9) if k % 2 else ("Helvetica", 10)))
        canvas.drawString((700 + k % 3 * 1500) * DOT, y(480 + k // 3 * 600), values[k])
    path = canvas.beginPath()
    for x, width in bars(values[30]):
        path.rect(x * DOT, y(6850), width * DOT, 150 * DOT)
    canvas.drawPath(path, stroke=0, fill=1)
    canvas.showPage()
canvas.save()
