import { provideServices, type Services } from '../services';

/** Provides only those members of services that a test needs. */
export function providePartialServices(entries: { [Name in keyof Services]?: Partial<Services[Name]> }): void {
  provideServices(entries as Partial<Services>);
}
