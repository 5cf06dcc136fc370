import { placeOf } from '../pressed-control';

/** The user's attempts to save, and where the outcome of the newest one is to be told. */

let saveAction = 0;
/** A dialog or the page; nothing once the outcome was told. */
let awaitedIn: Element | null = null;
let savedFrom: Element | null = null;

const layerOf = (element: Element): Element => element.closest('dialog') ?? document.body;

/** Tells apart what is said before and after the newest attempt. */
export const currentSaveAction = (): number => saveAction;

export const awaitsOutcome = (line: Element): boolean => awaitedIn === layerOf(line);

export function beginSaveAction(key: Element): void {
  saveAction += 1;
  awaitedIn = layerOf(key);
  savedFrom = placeOf(key);
}

/** Many saves end without a word. Whoever goes on elsewhere gets to see other lines, which tell nothing of the last one. */
export function keyPressed(key: Element): void {
  if (!key.closest('dialog') && placeOf(key) !== savedFrom) awaitedIn = null;
}

export function outcomeTold(): void {
  awaitedIn = null;
}

/** The same dialog may soon show something else, where every line would pass for the outcome. */
export function dialogClosed(dialog: Element): void {
  if (awaitedIn === dialog) awaitedIn = document.body;
}
