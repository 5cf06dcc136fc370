export const phone = { width: 390, height: 844 } as const;
const margin = 12;
const toolbar = 44;

/** The whole phone stands beside the margins and below the toolbar, and never grows beyond its own size. */
export function fittingScale(windowWidth: number, windowHeight: number): number {
  const besides = (windowWidth - 2 * margin) / phone.width;
  const below = (windowHeight - 2 * margin - toolbar) / phone.height;
  return Math.max(0, Math.min(1, besides, below));
}
