const inside = (value: number, length: number): number => Math.min(length - 8, Math.max(8, value));

export interface Surface {
  canvas: HTMLCanvasElement;
  context: CanvasRenderingContext2D;
  /** Layout pixels of the viewport. */
  width: number;
  height: number;
}

/** Covers the viewport, takes no input, and draws in layout pixels; null where nothing can be drawn. */
export function makeSurface(): Surface | null {
  const [width, height] = [innerWidth, innerHeight];
  const ratio = Math.min(devicePixelRatio || 1, 1.5);
  const canvas = document.createElement('canvas');
  canvas.id = 'calendarCompletionConfetti';
  canvas.ariaHidden = 'true';
  canvas.inert = true;
  canvas.width = Math.round(width * ratio);
  canvas.height = Math.round(height * ratio);
  const context = canvas.getContext('2d');
  if (!context) return null;
  context.scale(ratio, ratio);
  place(canvas, {
    position: 'fixed',
    inset: 'auto',
    left: '0',
    top: '0',
    width: `${width}px`,
    height: `${height}px`,
    'max-width': 'none',
    'max-height': 'none',
    margin: '0',
    padding: '0',
    border: '0',
    background: 'transparent',
    overflow: 'hidden',
    'pointer-events': 'none',
    'z-index': '2147483647',
  });
  return { canvas, context, width, height };
}

/** No style of the page may move it. */
function place(canvas: HTMLCanvasElement, styles: Readonly<Record<string, string>>): void {
  for (const [name, value] of Object.entries(styles)) canvas.style.setProperty(name, value, 'important');
}

/** Above an open dialog too. */
export function showSurface(canvas: HTMLCanvasElement, dialog: HTMLDialogElement | null): void {
  if (showInTopLayer(canvas)) return;
  (dialog ?? document.body).append(canvas);
  // Within something that is transformed, "fixed" is counted from there.
  const { left, top } = canvas.getBoundingClientRect();
  place(canvas, { left: `${-left}px`, top: `${-top}px` });
}

function showInTopLayer(canvas: HTMLCanvasElement): boolean {
  if (typeof canvas.showPopover !== 'function') return false;
  canvas.popover = 'manual';
  document.body.append(canvas);
  try {
    canvas.showPopover();
    return true;
  } catch {
    canvas.removeAttribute('popover');
    return false;
  }
}

/** Where the paper leaves: the button's upper right corner, kept within the viewport. */
export function originOf({ right, top }: DOMRect, { width, height }: Surface): { x: number; y: number } {
  return { x: inside(right - 5, width), y: inside(top - 5, height) };
}
