import { once } from 'node:events';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/** An IP address instead of a name, which DNS rebinding can't change and browsers don't upgrade to HTTPS. */
export const LOOPBACK_HOST = '127.0.0.1';

/** A local server that runs while the sign-in window is open. Simultaneous calls share one start. */
export class LoopbackServer {
  private running: { server: Server; port: Promise<number> } | null = null;

  constructor(
    private readonly answer: RequestListener,
    private readonly onError: (error: Error) => void,
  ) {}

  /** Starts the local server and returns its port. After a failure, the next call tries again. */
  start(wantedPort: number): Promise<number> {
    if (this.running) return this.running.port;
    const server = createServer(this.answer);
    server.on('error', (error) => {
      this.onError(error);
      if (this.running?.server === server) this.stop();
    });
    const port = once(server.listen(wantedPort, LOOPBACK_HOST), 'listening').then(
      () => (server.address() as AddressInfo).port,
    );
    this.running = { server, port };
    return port;
  }

  stop(): void {
    const { running } = this;
    this.running = null;
    if (!running) return;
    const close = () => void running.server.close();
    // Waits for the server to start before closing it. Otherwise, whoever waits for the start would wait forever.
    if (running.server.listening) close();
    else running.port.then(close, close);
  }
}
