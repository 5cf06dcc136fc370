/** The shop doesn't know who stands at this till, perhaps because last night's copy of its data was put back. */

/**
 * "pressed": the cashier hears it in answer to what he has just done. "needed": no sale can be entered until then. "perhaps":
 * his shift may be known all the same.
 */
export type SignInNeed = 'pressed' | 'needed' | 'perhaps';

let signInAnew = (_need: SignInNeed): void => {};

/** The screen opens the sign-in; whoever sends sales finds out that one is needed. */
export const onSignInNeeded = (open: typeof signInAnew): void => {
  signInAnew = open;
};

export const tellSignInNeeded = (need: SignInNeed): void => signInAnew(need);
