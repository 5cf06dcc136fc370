import { placeOf, servedPress } from './pressed-control';

/** Which press a message answers: what is wrong there goes with the form or dialog in which it was made. */

interface Answer {
  text: string;
  place: Element | null;
}
const answers = new WeakMap<Element, Answer>();
const withoutSpace = (text: string): string => text.replace(/\s/g, '');

/**
 * Called while a message is written into an element, since who reads it there later can't know any more. `line` is where
 * a form has just said the same.
 */
export function noteAnswer(element: Element, text: string, line: Element | null = null): void {
  const place = line ? placeOf(line) : (servedPress()?.place ?? null);
  answers.set(element, { text: withoutSpace(text), place: place?.checkVisibility() ? place : null });
}

/** Null for a message that came unasked, `undefined` for one that nobody has noted. */
export function answeredPlace(element: Element, text: string): Element | null | undefined {
  const answer = answers.get(element);
  return answer?.text === withoutSpace(text) ? answer.place : undefined;
}
