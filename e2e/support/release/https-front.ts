/*
 * Creates a one-day certificate with `openssl` and puts TLS servers on the loopback address in
 * front of plain local services. Each server decrypts a connection and passes its bytes on
 * unchanged. All origins share one key pair, which Node accepts through an environment variable
 * and Chromium through a wrapper script.
 */
import { execFileSync } from 'node:child_process';
import { createHash, X509Certificate } from 'node:crypto';
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect } from 'node:net';
import path from 'node:path';
import { pipeline } from 'node:stream';
import { createServer } from 'node:tls';
import { findChromium } from '../../../stand-ins/desktop/chromium/find-chromium';

/**
 * Split at spaces, so no argument may contain one. The IP entry is needed because clients check
 * the address in the URL against it, not against the common name.
 */
const NEW_CERTIFICATE =
  'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 1 -subj /CN=localhost -addext subjectAltName=IP:127.0.0.1';

/** Adds HTTPS to local services. Only an application started with `environment` trusts its certificate. */
export function createHttpsFront(folder: string) {
  const keyFile = path.join(folder, 'key.pem');
  const certificateFile = path.join(folder, 'certificate.pem');
  execFileSync('openssl', [...NEW_CERTIFICATE.split(' '), '-keyout', keyFile, '-out', certificateFile], {
    stdio: 'pipe',
  });
  const [key, cert] = [readFileSync(keyFile), readFileSync(certificateFile)];

  // Chromium compares the hash of the DER-encoded public key, not of the whole certificate.
  const publicKey = new X509Certificate(cert).publicKey.export({ type: 'spki', format: 'der' });
  const trust = `--ignore-certificate-errors-spki-list=${createHash('sha256').update(publicKey).digest('base64')}`;
  const browser = path.join(folder, 'trusting-chromium');
  writeFileSync(browser, `#!/bin/sh\nexec '${findChromium()}' '${trust}' "$@"\n`, { mode: 0o755 });

  return {
    environment: { NODE_EXTRA_CA_CERTS: certificateFile, CHROMIUM: browser },
    /** Returns the HTTPS origin of a service. It is available until this process ends. */
    async serve(origin: string): Promise<string> {
      const { hostname, port } = new URL(origin);
      // The empty callback drops connection errors, so a broken connection ends alone.
      const server = createServer({ key, cert }, (client) =>
        pipeline(client, connect(Number(port), hostname), client, () => {}),
      );
      // Port 0 picks a free port, and `unref` lets the process end while the server listens.
      await once(server.listen(0, '127.0.0.1').unref(), 'listening');
      return `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
    },
  };
}
