import { provideLater } from '../core/later-areas';

/** What is newest can wait until the page stands. */
export function provideReleasePending(): void {
  provideLater('release', 'loadClientVersionInfo');
}
