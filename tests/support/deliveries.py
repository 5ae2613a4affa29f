#!/usr/bin/python3
"""Mail and FTP servers of a test, on ports of their own. Prints "smtp=... tls=... ftp=..." when they are ready, and ends
when its input ends. Arguments: the folder for what arrives, and "key and certificate" in one PEM file.

Each mail becomes a file NNNN.eml. The server takes the login ana / s3|nha, with a domain or without, and offers Kerberos
too. It refuses recipients that begin with "recusado", goes away in the middle of a message to "sumido", and keeps one to
"duvida" without saying so."""
import asyncio
import itertools
import logging
import os
import ssl
import sys
import threading

from aiosmtpd.smtp import SMTP, AuthResult
from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import FTPHandler
from pyftpdlib.servers import ThreadedFTPServer

folder, certificate = sys.argv[1:3]
numbers = itertools.count(1)


class Mailbox:
    async def auth_GSSAPI(self, server, args):
        return AuthResult(success=False)

    async def handle_RCPT(self, server, session, envelope, address, options):
        if address.startswith("recusado"):
            return "550 No such mailbox"
        envelope.rcpt_tos.append(address)
        return "250 OK"

    async def handle_DATA(self, server, session, envelope):
        if envelope.rcpt_tos[0].startswith("sumido"):
            server.transport.abort()
            return "451 gone"
        path = os.path.join(folder, "%04d" % next(numbers))
        with open(path, "wb") as file:
            login = session.auth_data.decode() if getattr(session, "auth_data", None) else ""
            secure = "TLS" if session.ssl else "clear"
            envelope_line = "X-Envelope: %s %s %s %s\r\n" % (envelope.mail_from, ",".join(envelope.rcpt_tos), login, secure)
            file.write(envelope_line.encode() + envelope.content)
        os.rename(path, path + ".eml")
        if envelope.rcpt_tos[0].startswith("duvida"):
            server.transport.abort()
        return "250 OK"


def authenticate(server, session, envelope, mechanism, data):
    user = data.login.partition(b"@")[0]
    good = (user, data.password) == (b"ana", b"s3|nha")
    return AuthResult(success=good, auth_data=user if good else None, handled=False)


loop = asyncio.new_event_loop()


def serve(**options):
    def session():
        return SMTP(Mailbox(), authenticator=authenticate, auth_require_tls=False, enable_SMTPUTF8=True, loop=loop,
                    **options)

    server = loop.run_until_complete(loop.create_server(session, "127.0.0.1", 0))
    return server.sockets[0].getsockname()[1]


context = ssl.create_default_context(ssl.Purpose.CLIENT_AUTH)
context.load_cert_chain(certificate)
smtp, tls = serve(), serve(tls_context=context)

logging.basicConfig(level=logging.CRITICAL)
authorizer = DummyAuthorizer()
os.makedirs(os.path.join(folder, "ftp", "pasta com espaço"))
for user, password in ("Ana", "S3nha:x"), ("ana@x.com", "S3n@ha"):
    authorizer.add_user(user, password, os.path.join(folder, "ftp"), perm="elradfmw")
FTPHandler.authorizer = authorizer
FTPHandler.encoding = "utf8"
ftp = ThreadedFTPServer(("127.0.0.1", 0), FTPHandler)
threading.Thread(target=ftp.serve_forever, daemon=True).start()

print("smtp=%d tls=%d ftp=%d" % (smtp, tls, ftp.socket.getsockname()[1]), flush=True)
threading.Thread(target=loop.run_forever, daemon=True).start()
sys.stdin.read()
os._exit(0)
