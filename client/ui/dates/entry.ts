/** A line in which a date can also be told in words and numbers, below the calendar of an input that offers it. */
export interface DateEntry {
  readonly element: HTMLElement;
  /** Gets the focus where there are keys to type with. */
  readonly firstField: HTMLInputElement;
  /** Says the day that is chosen in the calendar. */
  show(day: string): void;
  /** The day that it says, or why there is none; what is still being typed is no mistake until the user has finished. */
  read(isFinished: boolean): { readonly day: string } | { readonly refusal: string };
}

const makers = new WeakMap<HTMLInputElement, () => DateEntry>();

export function offerDateEntry(input: HTMLInputElement, make: () => DateEntry): void {
  makers.set(input, make);
}

export const makeDateEntry = (input: HTMLInputElement): DateEntry | undefined => makers.get(input)?.();
