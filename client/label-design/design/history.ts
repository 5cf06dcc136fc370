/** What can be undone. Changes with the same name that follow one another, such as letters typed, go back in one step. */
export class History<State> {
  #past: State[] = [];
  #present: State;
  #future: State[] = [];
  #lastStep = '';

  constructor(first: State) {
    this.#present = first;
  }

  get present(): State {
    return this.#present;
  }

  get canUndo(): boolean {
    return this.#past.length > 0;
  }

  get canRedo(): boolean {
    return this.#future.length > 0;
  }

  /** What changes with this name began with, as long as no others have come between. */
  before(step: string): State {
    return (step === this.#lastStep ? this.#past.at(-1) : undefined) ?? this.#present;
  }

  change(next: State, step = ''): void {
    if (!step || step !== this.#lastStep) this.#past.push(this.#present);
    this.#present = next;
    this.#future = [];
    this.#lastStep = step;
  }

  undo(): void {
    this.#go(this.#past, this.#future);
  }

  redo(): void {
    this.#go(this.#future, this.#past);
  }

  #go(from: State[], to: State[]): void {
    const next = from.pop();
    this.#lastStep = '';
    if (next === undefined) return;
    to.push(this.#present);
    this.#present = next;
  }
}
