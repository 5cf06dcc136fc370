import { rejected } from '../queue/failures';

/** Somebody must look at the change before it can be sent; nothing was written. */
export function refusal(message: string): Error {
  return Object.assign(new Error(message), { status: 409, saveState: rejected });
}
