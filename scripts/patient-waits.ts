import { vi } from 'vitest';

/** On a busy machine a page takes its time: only what never comes ends a wait, which else ends as soon as it can. */
const patienceMs = 30_000;

const { waitFor, waitUntil } = vi;

type Options = Parameters<typeof waitFor>[1];
const patiently = (options: Options): Options =>
  typeof options === 'number' ? options : { timeout: patienceMs, ...options };

Object.assign(vi, {
  waitFor: (condition, options) => waitFor(condition, patiently(options)),
  waitUntil: (condition, options) => waitUntil(condition, patiently(options)),
} satisfies Pick<typeof vi, 'waitFor' | 'waitUntil'>);
