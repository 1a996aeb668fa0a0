/** Creates an event with `preventDefault`, like Electron's cancellable events. */
export function preventable<Fields extends object>(fields: Fields = {} as Fields) {
  const event = {
    ...fields,
    defaultPrevented: false,
    preventDefault() {
      event.defaultPrevented = true;
    },
  };
  return event;
}
