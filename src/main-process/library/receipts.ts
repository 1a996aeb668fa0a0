import type { ReceiptService } from '../services';

/** Nothing is captured or exported yet, so there are no recents. */
export const receipts: ReceiptService = {
  list: () => [],
  ownsFile: () => false,
};
