/*
 * Keeps at most one open reading and joins it to a count of the requests under way on the whole
 * page. That count outlives each reading, so requests begun before a product opened still appear
 * as parallel ones.
 */
import type { ProductReadTiming, ReadTimingRequest } from '../services';
import { createActivityTracker } from './api-activity';
import type { RequestTiming } from './request-timing';
import { createReadTrace, type ReadTrace } from './trace';

/** The reading times of the product that is open. `api` asks for each of its requests. */

const activity = createActivityTracker();

function withActivity(timing: RequestTiming, call: { id: number; end(): void }): ReadTimingRequest {
  return {
    phase: (label) => timing.phase(label),
    markFetchStart: () => timing.markFetchStart(),
    browserUrl(url) {
      // Its own id is passed so that the request isn't listed among those parallel to itself.
      timing.scheduling(activity.snapshot(call.id));
      return timing.browserUrl(url);
    },
    attempt: (sent) => timing.attempt(sent),
    server: (report) => timing.server(report),
    end(failed) {
      // Ends the count as well as the timing; otherwise the request would go on showing up beside
      // later ones.
      call.end();
      timing.end(failed);
    },
  };
}

/** `forgotten` is told when the product is left or another one opens. */
export function createTracker(forgotten: () => void): ProductReadTiming {
  let current: ReadTrace | null = null;
  const reset = (): void => {
    current?.stop();
    current = null;
    forgotten();
  };
  return {
    begin(barcode, route) {
      reset();
      current = createReadTrace(barcode, route);
      return current;
    },
    capture: () => current,
    request(url, options) {
      const call = activity.begin(url, options);
      const timing = current?.request(url, options);
      // A request that isn't timed still has to be counted until it ends.
      return timing ? withActivity(timing, call) : { phase() {}, end: () => call.end() };
    },
    reset,
  };
}
