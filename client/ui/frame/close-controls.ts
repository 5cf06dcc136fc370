/*
 * Finds the controls that close something in the native apps and gives them a size of at least
 * 44px, a larger glyph and, where it is missing, a name. Controls present after parsing come
 * first, then those that `followPage` reports. `closeKind` decides from text and label, `measure`
 * reads the styles and `enlarge` writes the new ones. The class that `enlarge` sets last marks a
 * control as done.
 */
import { whenParsed } from '../../core/dom';
import { isNativeApp } from '../../core/host/mode';
import { followPage } from '../page-observer';

/** In the phone app and the desktop shell every control that closes something is large enough for a finger. */

const controls = 'button, [role="button"]';
const names = ['aria-label', 'title'];
const glyphs = /^[×✕✖✗❌xX]$/;
const leastSize = 44;
const leastGlyph = 28;

type CloseKind = 'glyph' | 'text';

function closeKind(text: string, label: string): CloseKind | null {
  if (!label) return glyphs.test(text) ? 'glyph' : text === '关闭' ? 'text' : null;
  // Comes before the test for a cross, because a cross can also delete: '×' with the label '删除照片'
  // must stay as it is.
  if (/删除|移除|清空|delete|remove/i.test(label)) return null;
  // No text but a closing label means a drawn icon, such as an svg in a control titled 'Close
  // panel'.
  if (glyphs.test(text) || (!text && /关闭|close/i.test(label))) return 'glyph';
  return text === '关闭' || /^(关闭|close\b)/i.test(label) ? 'text' : null;
}

interface Measured {
  readonly control: HTMLElement;
  readonly kind: CloseKind;
  readonly minWidth: number;
  readonly minHeight: number;
  readonly width: number;
  readonly height: number;
  readonly fontSize: number;
}

function measure(control: HTMLElement): Measured | null {
  const kind = closeKind(control.textContent.trim(), control.getAttribute('aria-label') || control.title);
  // Measuring an enlarged control again would record its new size as the original one in the
  // custom properties.
  if (!kind || control.classList.contains('varno-native-close-button')) return null;
  const style = getComputedStyle(control);
  // A minimum of `auto` parses to NaN and counts as 0, so the 44px apply.
  const [minWidth = 0, minHeight = 0] = [style.minWidth, style.minHeight].map((size) => Number.parseFloat(size) || 0);
  // An inline element has the computed width `auto`, which gives NaN here; `enlarge` then leaves
  // out that custom property.
  const [width = 0, height = 0, fontSize = 0] = [style.width, style.height, style.fontSize].map(Number.parseFloat);
  return { control, kind, minWidth, minHeight, width, height, fontSize };
}

function enlarge({ control, kind, minWidth, minHeight, width, height, fontSize }: Measured): void {
  const { style, classList } = control;
  style.setProperty('min-width', `${Math.max(leastSize, minWidth)}px`, 'important');
  style.setProperty('min-height', `${Math.max(leastSize, minHeight)}px`, 'important');
  if (kind === 'glyph') {
    const sizes = { '--varno-close-width': width, '--varno-close-height': height, '--varno-close-font-size': fontSize };
    for (const [name, size] of Object.entries(sizes)) if (Number.isFinite(size)) style.setProperty(name, `${size}px`);
    classList.add('varno-native-close-icon');
    // A glyph of 14px grows to 28px, while one of 32px keeps its size.
    const glyphSize = `${Math.max(leastGlyph, fontSize || 0)}px`;
    style.setProperty('font-size', glyphSize, 'important');
    // An inner element with a font size of its own wouldn't inherit the new one, so it is set
    // there too. Parts with children or with more than one character are passed over.
    for (const part of control.querySelectorAll<HTMLElement>(':not(svg, svg *)')) {
      if (part.childElementCount || !/^.?$/u.test(part.textContent.trim())) continue;
      part.style.setProperty('font-size', glyphSize, 'important');
      part.style.setProperty('line-height', '1', 'important');
    }
    if (!control.hasAttribute('aria-label')) control.setAttribute('aria-label', '关闭');
  }
  classList.add('varno-native-close-button');
}

/** Everything is measured before anything is changed: one layout for all of them. */
function normalise(candidates: Iterable<HTMLElement>): void {
  // The spread and `map` finish every measurement before the loop writes its first style; taking
  // turns would force a new layout for each control.
  for (const measured of [...candidates].map(measure)) if (measured) enlarge(measured);
}

export function startCloseControls(signal?: AbortSignal): void {
  if (!isNativeApp()) return;
  document.documentElement.classList.add('varno-native-close-controls');
  whenParsed(() => {
    normalise(document.querySelectorAll<HTMLElement>(controls));
    followPage(
      (changes) => {
        // A button can become a close control just by getting a label or title later.
        const renamed = [...changes.withAttribute(names)].filter((element) => element.matches(controls));
        const added = [...changes.added('button'), ...changes.added('[role="button"]')];
        normalise([...added, ...changes.around(controls), ...renamed]);
      },
      names,
      signal,
    );
  });
}
