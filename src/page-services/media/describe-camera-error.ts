function findReason(error: unknown): string {
  switch (Object(error).name) {
    case 'NotAllowedError':
    case 'SecurityError':
      return 'Allow Lumarek to use it in System Settings.';
    // A camera that was selected by its id, and is gone.
    case 'OverconstrainedError':
    case 'NotFoundError':
      return "It isn't connected.";
    default:
      return 'Another application may be using it.';
  }
}

/** Returns a message for the user about an error of `getUserMedia`. */
export const describeCameraError = (error: unknown): string => `The camera could not be opened. ${findReason(error)}`;
