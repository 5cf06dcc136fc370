import { provide } from '../core/services';

export function provideReleasePending(): void {
  provide({ loadClientVersionInfo: async () => {} });
}
