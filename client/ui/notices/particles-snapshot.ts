/*
 * Redraws a toast by hand on a canvas, boxes first and text over them, then reads the pixels back
 * on a coarse grid and makes a particle of each one that is visible enough. Positions come from
 * the live layout in viewport coordinates, so the toast must still be laid out when this runs;
 * without a size it gives null.
 */
import { makeParticle, type Particle } from './particles-flight';

export interface Snapshot {
  box: DOMRect;
  readonly particles: readonly Particle[];
}

const textLimit = 240;
const wantedParticles = 650;
const leastOpacity = 16;

/** The toast as it looks now, as coloured squares; null when it is too large or can't be drawn. */
export function takeSnapshot(toast: HTMLElement): Snapshot | null {
  const box = toast.getBoundingClientRect();
  // In a window 400 pixels wide the limit is still 900.
  if (box.width > Math.max(innerWidth, 900) || box.height > Math.max(innerHeight, 900)) return null;
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(box.width);
  canvas.height = Math.ceil(box.height);
  const picture = canvas.getContext('2d', { willReadFrequently: true });
  // getImageData would throw on a width or height of 0.
  if (!picture || !canvas.width || !canvas.height) return null;
  // Lets the painters use getBoundingClientRect values as they are.
  picture.translate(-box.left, -box.top);
  for (const element of [toast, ...toast.querySelectorAll<HTMLElement>('*')]) paintBox(picture, element);
  paintText(picture, toast);
  return { box, particles: sample(picture, canvas) };
}

const isInvisible = (style: CSSStyleDeclaration): boolean => style.display === 'none' || style.visibility !== 'visible';

function paintBox(picture: CanvasRenderingContext2D, element: Element): void {
  const style = getComputedStyle(element);
  const border = Number.parseFloat(style.borderTopWidth) || 0;
  const isClear = /^(?:transparent|rgba\(.*, 0\))$/.test(style.backgroundColor);
  if (isInvisible(style) || (isClear && !border)) return;
  const { left, top, width, height } = element.getBoundingClientRect();
  if (!width || !height) return;
  const radius = Number.parseFloat(style.borderTopLeftRadius) || 0;
  const isShare = style.borderTopLeftRadius.includes('%');
  picture.beginPath();
  if (picture.roundRect) {
    // A computed radius may stay a percentage: 50% of a 40 by 24 box gives 0.5 * 24 = 12.
    picture.roundRect(left, top, width, height, isShare ? (radius / 100) * Math.min(width, height) : radius);
  } else picture.rect(left, top, width, height);
  picture.fillStyle = style.backgroundColor;
  picture.fill();
  if (!border) return;
  picture.lineWidth = border;
  picture.strokeStyle = style.borderTopColor;
  picture.stroke();
}

/** Each character where the browser has put it, so that wrapped lines stay wrapped. */
function paintText(picture: CanvasRenderingContext2D, toast: Element): void {
  const texts = document.createTreeWalker(toast, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  let left = textLimit;
  picture.textBaseline = 'top';
  while (left > 0 && texts.nextNode()) {
    const node = texts.currentNode;
    if (!node.parentElement) continue;
    const style = getComputedStyle(node.parentElement);
    if (isInvisible(style)) continue;
    const fontSize = Number.parseFloat(style.fontSize);
    picture.font = `${style.fontWeight} ${style.fontSize} ${style.fontFamily}`;
    picture.fillStyle = style.color;
    let offset = 0;
    // This loop goes by code points while range offsets count UTF-16 units, so an emoji of length
    // 2 moves the offset by 2.
    for (const character of node.textContent ?? '') {
      if (left <= 0) break;
      // Spaces use up the limit as well, though nothing is drawn for them.
      left -= 1;
      range.setStart(node, offset);
      offset += character.length;
      range.setEnd(node, offset);
      if (!character.trim()) continue;
      const place = range.getBoundingClientRect();
      if (!place.width) continue;
      // Centres the character in its line: height 24 and font size 16 add 4.
      picture.fillText(character, place.left, place.top + Math.max(0, (place.height - fontSize) / 2));
    }
  }
}

function sample(picture: CanvasRenderingContext2D, size: { width: number; height: number }): Particle[] {
  const { data } = picture.getImageData(0, 0, size.width, size.height);
  // The grid widens with the area: 300 by 60 gives sqrt(18000 / 650) = 5.3, so step 6 and 50 * 10
  // = 500 points. It is never finer than 4 pixels, so small toasts give fewer.
  const step = Math.max(4, Math.ceil(Math.sqrt((size.width * size.height) / wantedParticles)));
  const particles: Particle[] = [];
  for (let y = 0; y < size.height; y += step) {
    for (let x = 0; x < size.width; x += step) {
      // Four bytes a pixel; subarray is a view, so the pixels aren't copied for each lookup.
      const [red, green, blue, opacity = 0] = data.subarray((y * size.width + x) * 4);
      if (opacity >= leastOpacity) particles.push(makeParticle(x, y, `rgb(${red} ${green} ${blue})`, size));
    }
  }
  return particles;
}
