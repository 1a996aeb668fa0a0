import { ReportingHelper } from '../desktop/reporting-helper';

const helper = new ReportingHelper('lumarek-cursor-type-helper', 'cursor-type-helper');

/** Reports the cursor's shape as a CSS keyword, after each change. */
export function startCursorTypeTracking(onTypeChange: (cursorType: string) => void): void {
  helper.start(({ cursorType }) => {
    if (typeof cursorType === 'string' && cursorType) onTypeChange(cursorType);
  });
}

export const stopCursorTypeTracking = () => helper.stop();
