import { Server } from 'node:http';

/**
 * Loaded into each shop of a run with `SLOW_LINE` set: whatever is asked arrives up to so many milliseconds late, and
 * in another order than it was sent. Finds what relies on quick answers.
 */

const most = Number(process.env.SLOW_LINE);
const { emit } = Server.prototype;

Server.prototype.emit = function (event: string | symbol, ...values: unknown[]): boolean {
  const arrive = (): boolean => Reflect.apply(emit, this, [event, ...values]);
  if (event !== 'request') return arrive();
  setTimeout(arrive, Math.random() * most);
  return true;
};
