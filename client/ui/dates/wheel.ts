import { motionIsOff } from '../motion/preference';

export type WheelEnd = 'start' | 'end';

interface WheelOptions {
  readonly id: string;
  readonly label: string;
  readonly rows: readonly string[];
  /** The user has settled on a row. */
  choose(row: number): void;
  /** The row that a key leads to from another; null for keys that mean nothing here. */
  rowForKey(key: string, row: number): number | null;
  /** The user wants to go on where the wheel ends. */
  pushEnd?(end: WheelEnd): void;
  /** False once the picker has gone on without this wheel. */
  isCurrent(): boolean;
}

/** As high as the style sheet makes them. */
const rowHeight = 44;
const settlingTime = 180;
const timeBetweenPushes = 300;

/**
 * A column of rows that the browser itself scrolls and snaps. It tells the row under its centre once it has come to
 * rest; until then it only marks it.
 */
export class DateWheel {
  readonly element = document.createElement('div');
  readonly #options: WheelOptions;
  readonly #rows: readonly HTMLElement[];
  #marked = -1;
  #touched = false;
  #settling: ReturnType<typeof setTimeout> | undefined;
  #frame = 0;
  #bounce: Animation | undefined;

  constructor(options: WheelOptions) {
    this.#options = options;
    const { element } = this;
    element.id = options.id;
    element.className = 'varno-date-wheel';
    element.role = 'listbox';
    element.ariaLabel = options.label;
    element.tabIndex = 0;
    this.#rows = options.rows.map((text, row) => {
      const option = document.createElement('div');
      option.id = `${options.id}-${row}`;
      option.className = 'varno-date-wheel-option';
      option.role = 'option';
      option.ariaSelected = 'false';
      option.textContent = text;
      option.addEventListener('click', () => this.#take(row));
      return option;
    });
    element.append(...this.#rows);
    element.addEventListener('scroll', () => this.#followScroll(), { passive: true });
    element.addEventListener('scrollend', () => this.#rest());
    element.addEventListener('keydown', (event) => this.#pressKey(event));
    this.#followTouch();
    if (options.pushEnd) this.#followPushes(options.pushEnd);
  }

  get #centred(): number {
    return Math.min(this.#rows.length - 1, Math.max(0, Math.round(this.element.scrollTop / rowHeight)));
  }

  /** Stands on a row without telling anybody, unless a finger has another one in mind. */
  show(row: number): void {
    if (this.#touched) return;
    this.#mark(row);
    if (Math.abs(this.element.scrollTop - row * rowHeight) > 1) this.element.scrollTop = row * rowHeight;
  }

  /** Takes the row that is under the centre at this moment, moving or not. */
  settle(): void {
    clearTimeout(this.#settling);
    if (!this.#options.isCurrent() || !this.element.isConnected) return;
    const row = this.#centred;
    this.#mark(row);
    this.#options.choose(row);
  }

  /** Gives way a little and comes back: there is nothing further on. */
  bounce(end: WheelEnd): void {
    if (motionIsOff()) return;
    this.#bounce?.cancel();
    const away = `translateY(${end === 'start' ? 7 : -7}px)`;
    this.#bounce = this.element.animate({ transform: ['none', away, 'none'] }, { duration: 240, easing: 'ease-out' });
  }

  #mark(row: number): void {
    if (row === this.#marked) return;
    const marked = this.#rows[row];
    if (!marked) return;
    const before = this.#rows[this.#marked];
    if (before) before.ariaSelected = 'false';
    marked.ariaSelected = 'true';
    this.element.setAttribute('aria-activedescendant', marked.id);
    this.#marked = row;
  }

  #take(row: number): void {
    this.show(row);
    this.#options.choose(row);
  }

  #followScroll(): void {
    if (!this.#touched) this.#settleSoon();
    this.#frame ||= requestAnimationFrame(() => {
      this.#frame = 0;
      if (this.#options.isCurrent()) this.#mark(this.#centred);
    });
  }

  #settleSoon(): void {
    clearTimeout(this.#settling);
    this.#settling = setTimeout(() => this.#rest(), settlingTime);
  }

  #rest(): void {
    if (!this.#touched) this.settle();
  }

  #pressKey(event: KeyboardEvent): void {
    const row = this.#options.rowForKey(event.key, this.#marked);
    if (row === null || !this.#options.isCurrent()) return;
    event.preventDefault();
    if (row < 0) this.#options.pushEnd?.('start');
    else if (row >= this.#rows.length) this.#options.pushEnd?.('end');
    else this.#take(row);
  }

  #followTouch(): void {
    const { element } = this;
    element.addEventListener(
      'touchstart',
      () => {
        this.#touched = true;
        clearTimeout(this.#settling);
      },
      { passive: true },
    );
    for (const ending of ['touchend', 'touchcancel']) {
      element.addEventListener(ending, () => {
        this.#touched = false;
        this.#settleSoon();
      });
    }
  }

  #followPushes(pushEnd: (end: WheelEnd) => void): void {
    const { element } = this;
    let lastPush = Number.NEGATIVE_INFINITY;
    let lastY = 0;
    const push = (distance: number, time: number): void => {
      const room = distance < 0 ? element.scrollTop : element.scrollHeight - element.clientHeight - element.scrollTop;
      if (!distance || room > 1 || time - lastPush < timeBetweenPushes) return;
      lastPush = time;
      pushEnd(distance < 0 ? 'start' : 'end');
    };
    element.addEventListener('wheel', ({ deltaY, timeStamp }) => push(deltaY, timeStamp), { passive: true });
    element.addEventListener('touchstart', ({ touches }) => (lastY = touches[0]?.clientY ?? 0), { passive: true });
    element.addEventListener(
      'touchmove',
      ({ touches, timeStamp }) => {
        const y = touches[0]?.clientY ?? lastY;
        push(lastY - y, timeStamp);
        lastY = y;
      },
      { passive: true },
    );
  }
}
