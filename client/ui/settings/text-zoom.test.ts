/*
 * Checks the choice of zoom step between the steps and beyond both ends.
 */
import { expect, test } from 'vitest';
import { nearestZoomStep, zoomSteps } from './text-zoom';

// 72.5 lies 12.5 from both 60 and 85, and the smaller wins.
test.each([
  [100, 100],
  [110, 115],
  [72.5, 60],
  [10, 45],
  [300, 145],
])('a text size of %f %% stands nearest to %i %%', (zoom, step) => {
  expect(zoomSteps[nearestZoomStep(zoom)]).toBe(step);
});
