/*
 * Shows a notification as a record in the desktop's state and turns the desktop's answers into
 * Electron's events. show() adds the record and starts listening for clicks and dismissals, and
 * close() undoes both. The id stays the same for the object's whole life and ties the record to
 * its object.
 */
import { EventEmitter } from 'node:events';
import type { Notification as ElectronNotification, NotificationConstructorOptions } from 'electron';
import { desktop } from '../desktop-state';

export class Notification extends EventEmitter implements Pick<ElectronNotification, 'show' | 'close'> {
  private readonly notificationId = desktop.nextId();
  private readonly clicked = (id: number, actionIndex: number | null) => {
    // The desktop reports clicks on all notifications to each listener, so those with another id
    // are ignored.
    if (id !== this.notificationId) return;
    this.close();
    if (actionIndex === null) this.emit('click', {});
    else this.emit('action', {}, actionIndex);
  };
  private readonly dismissed = (id: number) => {
    if (id === this.notificationId) this.close();
  };

  constructor(private readonly options: NotificationConstructorOptions = {}) {
    super();
  }

  get title(): string {
    return this.options.title ?? '';
  }
  get body(): string {
    return this.options.body ?? '';
  }

  show(): void {
    // Showing a notification again first removes its old record, which emits 'close' before the
    // new 'show'.
    this.close();
    if (!desktop.state.permissions.notifications) {
      // The delay lets a caller add its 'failed' listener right after show().
      setImmediate(() => this.emit('failed', {}, 'Notifications are not allowed for this application'));
      return;
    }
    const { subtitle = '', silent = false, actions = [] } = this.options;
    const record = {
      id: this.notificationId,
      title: this.title,
      subtitle,
      body: this.body,
      isSilent: silent,
      actions: actions.map(({ text }) => text ?? ''),
    };
    desktop.on('notificationClicked', this.clicked);
    desktop.on('notificationClosed', this.dismissed);
    desktop.change('notifications', [...desktop.state.notifications, record]);
    this.emit('show', {});
  }

  close(): void {
    const remaining = desktop.state.notifications.filter(({ id }) => id !== this.notificationId);
    // An equal length means that the notification isn't shown, so a repeated close() emits
    // nothing.
    if (remaining.length === desktop.state.notifications.length) return;
    desktop.off('notificationClicked', this.clicked);
    desktop.off('notificationClosed', this.dismissed);
    desktop.change('notifications', remaining);
    this.emit('close', {});
  }
}
