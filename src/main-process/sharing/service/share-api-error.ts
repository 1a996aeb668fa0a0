import type { ShareErrorCode } from '#contracts/sharing/share-service';

/** Error with which the share service has answered a call. */
export class ShareApiError extends Error {
  override name = 'ShareApiError';

  constructor(
    readonly code: string,
    message: string,
    readonly httpStatus: number,
  ) {
    super(message);
  }
}

export const invalidAnswer = (httpStatus: number) =>
  new ShareApiError('INTERNAL_ERROR', 'The share service returned an invalid response.', httpStatus);

/** Error for a refused access token. A refreshed one may be accepted. */
export class ShareApiAuthExpiredError extends ShareApiError {
  override name = 'ShareApiAuthExpiredError';

  constructor(message: string) {
    super('AUTH_REQUIRED', message, 401);
  }
}

export const hasShareErrorCode = (error: unknown, ...codes: ShareErrorCode[]): boolean =>
  error instanceof ShareApiError && codes.some((code) => code === error.code);
