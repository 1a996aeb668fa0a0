/*
 * Starts the page in the browser and keeps it connected to the desktop. With a connection it shows
 * the desktop, otherwise a waiting text. A lost connection sets the state to null, which runs the
 * effect again and starts the next round of attempts.
 */
import { useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { DesktopConnection } from '../desktop-connection';
import { DesktopView } from './desktop-view';

const RETRY_MS = 1000;

async function connect(): Promise<DesktopConnection> {
  const address = new URL('socket?pictures', location.href);
  address.protocol = 'ws:';
  // There is no limit on attempts. A failed one waits a second, and the promise settles only with
  // an open connection.
  while (true) {
    try {
      return await DesktopConnection.open(new WebSocket(address));
    } catch {
      await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
    }
  }
}

/** Shows the desktop, and connects again when the application is restarted. */
function DesktopPage() {
  const [connection, setConnection] = useState<DesktopConnection | null>(null);
  const [wasOpen, setWasOpen] = useState(false);

  useEffect(() => {
    if (connection === null) {
      // The loop in connect cannot be stopped, so a connection may still open after the effect was
      // cleaned up. The flag makes sure that such a late one is closed instead of used.
      let isWanted = true;
      void connect().then((opened) => {
        if (!isWanted) return opened.close();
        setConnection(opened);
        setWasOpen(true);
      });
      return () => {
        isWanted = false;
      };
    }
    // The returned function ends the subscription and serves as the effect's cleanup.
    return connection.subscribe(() => {
      if (!connection.isOpen) setConnection(null);
    });
  }, [connection]);

  if (connection) return <DesktopView connection={connection} />;
  return (
    <main className="ended">
      <h1>{wasOpen ? 'Lumarek has ended' : 'Waiting for Lumarek'}</h1>
      <p>
        This page comes back when it runs again. Start it with <code>npm start</code>.
      </p>
    </main>
  );
}

createRoot(document.body.appendChild(document.createElement('div'))).render(<DesktopPage />);
