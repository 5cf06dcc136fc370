/** The sizes that the phone app's text can have, in percent of the usual one. */
export const zoomSteps = [45, 60, 85, 100, 115, 130, 145] as const;

/** Position of the size next to this one; between two it is the smaller. */
export function nearestZoomStep(zoom: number): number {
  const distances = zoomSteps.map((step) => Math.abs(step - zoom));
  return distances.indexOf(Math.min(...distances));
}
