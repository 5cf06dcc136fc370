import type { Page, Request, Route } from '@playwright/test';
import { Chance } from '../client/core/chance-under-test';

/** What becomes of the questions at one address: swallowed ones find an open line, and nothing ever comes. */
const fates = ['answered', 'first swallowed', 'swallowed for a while'] as const;
const whileMs = 35_000;
/** What a page asks for later is for the next place. */
const openingMs = 10_000;

/** The server speaks there only once something has happened. */
const isHeldOpen = (path: string): boolean => /\/(changes|events)$/.test(path);

const isAsked = (request: Request): boolean => request.url().includes('/api/');

const sumOf = (text: string): number => [...text].reduce((sum, sign) => (sum * 31 + sign.charCodeAt(0)) >>> 0, 7);

/**
 * Swallows some of what a page reads. Each address has a draw of its own at each place, so that nothing depends on the
 * order in which the page asks.
 */
export class SwallowedReads {
  /** Where the last question at this place was swallowed. */
  readonly unanswered = new Set<string>();
  readonly #asked = new Set<string>();
  readonly #running = new Set<Request>();
  #whenHeard: (() => void)[] = [];
  #place = '';
  #passed = 0;

  constructor(private readonly seed: number) {}

  async watch(page: Page): Promise<void> {
    const end = (request: Request): void => {
      this.#running.delete(request);
      if (this.#running.size === 0) for (const go of this.#whenHeard.splice(0)) go();
    };
    // Not all that is answered is read to its end.
    page.on('response', (response) => {
      if (isAsked(response.request())) end(response.request());
    });
    // The program of a page has to be there before its time passes.
    page.on('request', (request) => {
      if (!isAsked(request)) this.#running.add(request);
    });
    page.on('requestfinished', end);
    page.on('requestfailed', end);
    await page.route(/\/api\//, (route) => this.#meet(route));
  }

  startAt(place: string): void {
    this.#place = place;
    this.#passed = 0;
    this.#asked.clear();
    this.unanswered.clear();
  }

  stop(): void {
    this.#place = '';
  }

  pass(milliseconds: number): void {
    this.#passed += milliseconds;
  }

  /** Once everything has come that will come. */
  async answersAreHere(): Promise<void> {
    if (this.#running.size > 0) await new Promise<void>((resolve) => this.#whenHeard.push(resolve));
  }

  async #meet(route: Route): Promise<void> {
    const request = route.request();
    const path = new URL(request.url()).pathname;
    if (isHeldOpen(path)) return route.continue();
    if (request.method() === 'GET') {
      if (this.#place && this.#isSwallowed(path)) {
        this.unanswered.add(path);
        return;
      }
      this.unanswered.delete(path);
    }
    this.#running.add(request);
    await route.continue();
  }

  #isSwallowed(path: string): boolean {
    const fate = new Chance(sumOf(`${this.seed} ${this.#place} ${path}`)).oneOf(fates);
    const isFirst = !this.#asked.has(path);
    this.#asked.add(path);
    if (fate === 'swallowed for a while') return this.#passed < whileMs;
    return fate === 'first swallowed' && isFirst && this.#passed < openingMs;
  }
}
