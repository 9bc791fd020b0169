"""A mail server on loopback: mail_server.py CERTIFICATE KEY. Prints its port, then a line of JSON for each mail.
It takes the password "hush" and every recipient but nobody@..., and ends with its standard input."""
import asyncio, email, email.policy, json, ssl, sys
from aiosmtpd.smtp import SMTP, AuthResult


class Handler:
    async def handle_RCPT(self, server, session, envelope, address, options):
        if address.startswith("nobody@"):
            return "550 no such mailbox"
        envelope.rcpt_tos.append(address)
        return "250 OK"

    async def handle_DATA(self, server, session, envelope):
        mail = email.message_from_bytes(envelope.content, policy=email.policy.default)
        body = mail.get_body()
        print(json.dumps({
            "envelope": " ".join([envelope.mail_from] + envelope.rcpt_tos),
            "to": mail["To"], "subject": mail["Subject"], "type": body.get_content_type(), "body": body.get_content(),
            "files": " ".join(f"{part.get_filename()}={part.get_payload(decode=True).hex()}"
                              for part in mail.iter_attachments())}), flush=True)
        return "250 OK"


def sign_on(server, session, envelope, mechanism, login):
    return AuthResult(success=login.password == b"hush", handled=False)


async def main():
    tls = ssl.create_default_context(ssl.Purpose.CLIENT_AUTH)
    tls.load_cert_chain(sys.argv[1], sys.argv[2])
    loop = asyncio.get_running_loop()
    server = await loop.create_server(
        lambda: SMTP(Handler(), hostname="test", authenticator=sign_on, auth_required=True, auth_require_tls=False),
        "127.0.0.1", 0, ssl=tls)
    print(server.sockets[0].getsockname()[1], flush=True)
    await loop.run_in_executor(None, sys.stdin.read)

asyncio.run(main())
