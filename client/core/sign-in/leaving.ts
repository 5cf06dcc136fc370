import { state } from '../state';
import { pageRequestFragment } from './page-request';

/** The user is leaving by himself: that other requests are refused from then on is no news to him. */
let isSigningOut = false;

/** The sign-in page goes on with what the fragment asks for, such as the binding of a computer. */
export function openSignInPage({ signedOut = false, reauth = false } = {}): void {
  if (signedOut) {
    location.replace(`/login${reauth ? '?reauth=1' : ''}`);
    return;
  }
  if (isSigningOut) return;
  // Whoever was signed in reads there why he has to sign in again.
  const query = reauth ? '?reauth=1' : state.signedInIdentity ? '?signed_out=elsewhere' : '';
  location.assign(`/login${query}${location.hash || pageRequestFragment('open')}`);
}

/** Runs the user's own sign-out; only when it fails can the page be sent to the sign-in by anything else. */
export async function leaveBySigningOut(signOut: () => Promise<void>): Promise<void> {
  isSigningOut = true;
  try {
    await signOut();
  } catch (error) {
    isSigningOut = false;
    throw error;
  }
}
