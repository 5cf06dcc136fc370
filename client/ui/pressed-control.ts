/** Whose work is being done in this event turn. */

const places = 'dialog, form, section';

/** The form, dialog or part of the page that something belongs to. */
export const placeOf = (element: Element): Element | null => element.closest(places);

export interface Press {
  readonly control: Element;
  /** The control itself may be drawn anew before the answer comes. */
  readonly place: Element | null;
}

let pressed: Press | null = null;
let served: Press | null = null;
let turn = 0;

/** The user has pressed it: what is asked for from here on keeps it busy. */
export function press(control: Element): void {
  resume({ control, place: placeOf(control) });
}

/** After a question: what follows is done for the press that led to it. */
export function resume(earlier: Press | null): void {
  pressed = earlier;
  serve(earlier);
}

/** What it asked for has come: what is said from here on is its answer. */
export function serve(earlier: Press | null): void {
  served = earlier;
  turn += 1;
  const own = turn;
  setTimeout(() => {
    if (turn === own) [pressed, served] = [null, null];
  });
}

export const presentPress = (): Press | null => pressed;
export const servedPress = (): Press | null => served;
