import { ColourPalette } from './dialog';
import { servedField } from './fields';

let palette: ColourPalette | null = null;

function open(event: Event): void {
  const field = servedField(event.target);
  if (!field) return;
  // The browser's own chooser would open too.
  event.preventDefault();
  palette ??= new ColourPalette();
  palette.open(field);
}

/** Colour fields of the settings open our palette in place of the browser's. */
export function start(): void {
  document.addEventListener('click', open, true);
  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key === 'Enter' || event.key === ' ') open(event);
    },
    true,
  );
}
