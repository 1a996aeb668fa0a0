/** The event object of the runtime's refusable events. */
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
