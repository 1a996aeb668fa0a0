/** Message for the user when a service can't be reached. */
export const UNREACHABLE_MESSAGE = "Couldn't reach the network. Check your connection and try again.";
