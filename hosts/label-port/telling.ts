import type { Id } from '../../contract/values';
import { isOtherPeople, isSignedIn } from './server';
import { wait } from './waiting';

const pauseMs = 15_000;
/** A page that asks doesn't wait longer for the server to hear of it. */
const patienceMs = 3000;

interface Unheard {
  /** The jobs or saves that the server hasn't heard all about. */
  ids(): Id[];
  /** Tells what is to be told about one; fails when there is no line. */
  tell(id: Id): Promise<void>;
}

/** What the server is to hear, as soon as there is a line. */
export class Telling {
  readonly #unheard: Unheard;
  readonly #running = new Map<Id, Promise<void>>();
  /** Until the app is opened the next time. */
  readonly #notNow = new Set<Id>();

  constructor(unheard: Unheard, life: AbortSignal) {
    this.#unheard = unheard;
    const timer = setInterval(() => this.#tellAll(), pauseMs);
    window.addEventListener('online', () => this.#tellAll(), { signal: life });
    life.addEventListener('abort', () => clearInterval(timer));
    this.#tellAll();
  }

  /** Settles when it has been tried, or takes long. */
  about(id: Id): Promise<void> {
    const earlier = this.#running.get(id) ?? Promise.resolve();
    const run = earlier.then(() => this.#tell(id));
    this.#running.set(id, run);
    void run.then(() => this.#running.get(id) === run && this.#running.delete(id));
    return Promise.race([run, wait(patienceMs)]);
  }

  #tellAll(): void {
    if (!isSignedIn()) return;
    for (const id of this.#unheard.ids()) if (!this.#running.has(id) && !this.#notNow.has(id)) void this.about(id);
  }

  async #tell(id: Id): Promise<void> {
    try {
      await this.#unheard.tell(id);
    } catch (error) {
      if (isOtherPeople(error)) this.#notNow.add(id);
    }
  }
}
