/** Creates an event with `preventDefault`, as the runtime's cancellable events have it. */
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
