/*
 * Makes the profile editor's mount function reachable through a frozen object on `window`.
 */
import type { PersonProfiles } from '../services';
import { mountProfileEditor } from './editor';

export function publishPersonProfiles(): void {
  window.VarnoPersonProfiles = Object.freeze<PersonProfiles>({ mount: mountProfileEditor });
}
