import { provideServices } from '../services';
import { sharing } from './sharing';

/** Provides this area's services to the others and answers its channels. */
export function registerSharing(): void {
  provideServices({ sharing });
}
