import type { EditorLayoutDivider, EditorLayoutRecord } from '../services';

/** The user's bars between the groups of the editor. */

export function paintDivider(bar: HTMLElement, { text, size, align, color, background }: EditorLayoutDivider): void {
  bar.textContent = text;
  const isBlank = !text.trim();
  bar.classList.toggle('ael-divider-blank', isBlank);
  bar.ariaHidden = isBlank ? 'true' : null;
  Object.assign(bar.style, { fontSize: `${size}px`, textAlign: align, color, background });
}

export function buildDivider(divider: EditorLayoutDivider): HTMLElement {
  const bar = document.createElement('div');
  bar.className = 'ael-divider';
  paintDivider(bar, divider);
  return bar;
}

let shown = '';

/** Draws them anew only when they have changed, since the editor is arranged again after every change of its content. */
export function showDividers(workspace: HTMLElement, { order, dividers = {} }: EditorLayoutRecord): void {
  const wanted = order.flatMap((key, place) => {
    const divider = dividers[key];
    return divider ? [[key, place, divider] as const] : [];
  });
  const signature = JSON.stringify(wanted);
  if (signature === shown) return;
  shown = signature;
  for (const bar of workspace.querySelectorAll('.ael-divider')) bar.remove();
  for (const [key, place, divider] of wanted) {
    const bar = buildDivider(divider);
    bar.dataset.aelGroup = key;
    bar.style.setProperty('--ael-order', String(place * 10));
    bar.style.setProperty('--ael-span', '6');
    workspace.append(bar);
  }
}
