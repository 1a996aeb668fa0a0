/*
 * Shows the desktop's notifications as banners and reports clicks on them over the connection. A
 * banner leaves in one of two ways: its own timer hides it here without telling the desktop, or
 * the desktop drops the notification from the list passed in.
 */
import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { DesktopNotification } from '../../desktop-records';
import type { DesktopConnection } from '../desktop-connection';
import { AppIcon } from './app-icon';

const SHOWN_MS = 8000;

interface BannerProps {
  notification: DesktopNotification;
  connection: DesktopConnection;
}

function Banner({ notification: { id, title, subtitle, body, actions }, connection }: BannerProps) {
  // Hiding is local, so a notification may still be in the list after its banner has gone.
  const [isShown, setShown] = useState(true);
  useEffect(() => {
    // Runs once for each mounted banner, as the dependency list is empty. New renders don't
    // restart the eight seconds.
    const timer = setTimeout(() => setShown(false), SHOWN_MS);
    return () => clearTimeout(timer);
  }, []);
  if (!isShown) return null;
  return (
    <section className="banner">
      <button type="button" className="banner-text" onClick={() => void connection.call('clickNotification', id)}>
        <AppIcon size={36} />
        <span>
          <strong>{title}</strong>
          {subtitle && <em>{subtitle}</em>}
          {body}
        </span>
      </button>
      <button
        type="button"
        className="banner-close"
        aria-label="Close"
        onClick={() => void connection.call('closeNotification', id)}
      >
        <X size={12} />
      </button>
      {actions.length > 0 && (
        <div className="banner-actions">
          {actions.map((action, index) => (
            <button key={action} type="button" onClick={() => void connection.call('clickNotification', id, index)}>
              {action}
            </button>
          ))}
        </div>
      )}
    </section>
  );
}

export function Notifications(props: { notifications: readonly DesktopNotification[]; connection: DesktopConnection }) {
  // The id as key ties each banner to its notification, so a timer keeps running for the right one
  // when others come or go.
  return props.notifications.map((notification) => (
    <Banner key={notification.id} notification={notification} connection={props.connection} />
  ));
}
