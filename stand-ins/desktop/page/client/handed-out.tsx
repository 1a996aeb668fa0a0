/*
 * Turns addresses and files that arrive in the desktop's state into notices the person can act on.
 * `HandedOut` picks out what came after it was mounted, `AddressOffer` decides what an address
 * leads to, and `Offer` draws the notice and remembers whether it is gone. Dismissal lives only in
 * the notice, so the state's lists keep their entries and a notice must keep its key to stay
 * closed.
 */
import { Download, ExternalLink, Settings, X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { DesktopState } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';
import { throughDesktopPage } from '../local-address';
import { baseName } from './chosen-paths';
import { settingsChangeAt } from './system-settings';

interface OfferProps {
  icon: ReactNode;
  title: string;
  detail: string;
  /** A URL to open in a new tab, or an action. */
  target: string | (() => unknown);
}

/** A notice with a button. It stays until the person clicks or closes it. */
function Offer({ icon, title, detail, target }: OfferProps) {
  const [isShown, setShown] = useState(true);
  if (!isShown) return null;
  // Hides the notice right after starting the action, without waiting for a result. A string opens
  // from within the click itself, which browsers generally require before they allow a new tab.
  const take = () => {
    if (typeof target === 'string') open(target, '_blank', 'noreferrer');
    else target();
    setShown(false);
  };
  return (
    <section className="banner">
      <button type="button" className="banner-text banner-link" title={title} onClick={take}>
        {icon}
        <span>
          <strong>{title}</strong>
          <small>{detail}</small>
        </span>
      </button>
      <button type="button" className="banner-close" aria-label="Close" onClick={() => setShown(false)}>
        <X size={12} />
      </button>
    </section>
  );
}

function AddressOffer({ address, connection }: { address: string; connection: DesktopConnection }) {
  // Settings addresses come first, since they are answered by a change on the desktop and not by a
  // page in the browser.
  const change = settingsChangeAt(address);
  if (change) {
    return (
      <Offer
        icon={<Settings size={20} />}
        title={change.label}
        detail="System Settings"
        target={() => change.make(connection)}
      />
    );
  }
  // Only web and mail addresses get a notice. One with another scheme, such as `ftp:`, shows
  // nothing unless it matched a settings change above.
  if (!/^(https?|mailto):/.test(address)) return null;
  const target = throughDesktopPage(address, location.pathname);
  return <Offer icon={<ExternalLink size={20} />} title="Open in your browser" detail={address} target={target} />;
}

/** Shows notices for addresses and files that the application has asked the system to open or to show. */
export function HandedOut({ state, connection }: { state: DesktopState; connection: DesktopConnection }) {
  const { openedAddresses, revealedFiles } = state;
  // Holds the lengths from the first render, as the setter is left out. Later items are found by
  // position, which relies on both lists only growing at the end. `entries()` runs before `slice`,
  // so positions count from the start of the full list: with two files at mount, the next one has
  // place 2 and is fetched from `download/2`. The place as key also gives a repeated address its
  // own notice.
  const [before] = useState({ addresses: openedAddresses.length, files: revealedFiles.length });
  return (
    <>
      {[...openedAddresses.entries()].slice(before.addresses).map(([place, address]) => (
        <AddressOffer key={place} address={address} connection={connection} />
      ))}
      {[...revealedFiles.entries()].slice(before.files).map(([place, file]) => (
        <Offer
          key={place}
          icon={<Download size={20} />}
          title={`Download ${baseName(file)}`}
          detail={file}
          target={`download/${place}`}
        />
      ))}
    </>
  );
}
