import { Download, ExternalLink, X } from 'lucide-react';
import { type ComponentProps, useState } from 'react';
import type { DesktopState } from '../../desktop-records';
import { baseName } from './chosen-paths';

/** Stays until it is followed or closed. */
function LinkBanner({ href, children, ...link }: ComponentProps<'a'>) {
  const [isShown, setShown] = useState(true);
  if (!isShown) return null;
  return (
    <section className="banner">
      <a className="banner-text banner-link" href={href} {...link} onClick={() => setTimeout(() => setShown(false))}>
        {children}
      </a>
      <button type="button" className="banner-close" aria-label="Close" onClick={() => setShown(false)}>
        <X size={12} />
      </button>
    </section>
  );
}

/** Offers what the application has given to the system to open or to show, since this page was opened. */
export function HandedOut({ state: { openedAddresses, revealedFiles } }: { state: DesktopState }) {
  const [before] = useState({ addresses: openedAddresses.length, files: revealedFiles.length });
  const addresses = [...openedAddresses.entries()].slice(before.addresses);
  const files = [...revealedFiles.entries()].slice(before.files);
  return (
    <>
      {addresses
        .filter(([, address]) => /^(https?|mailto):/.test(address))
        .map(([place, address]) => (
          <LinkBanner key={place} href={address} target="_blank" rel="noreferrer">
            <ExternalLink size={20} />
            <span>
              <strong>Open in your browser</strong>
              <small>{address}</small>
            </span>
          </LinkBanner>
        ))}
      {files.map(([place, file]) => (
        <LinkBanner key={place} href={`download/${place}`} download>
          <Download size={20} />
          <span>
            <strong>Download {baseName(file)}</strong>
            <small>{file}</small>
          </span>
        </LinkBanner>
      ))}
    </>
  );
}
