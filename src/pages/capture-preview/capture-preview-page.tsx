/*
 * Mounts the screenshot preview as a page of its own.
 */
import '#ui-kit/transparent-page.css';
import { showPage } from '#ui-kit/layout/show-page.tsx';
import { CapturePreview } from './capture-preview';

showPage(<CapturePreview />);
