/** The status box as a picture, for its particles. */

const usualRadius = 14;

/** Null when it can't be drawn. */
export function pictureOf(box: HTMLElement, copy: Element, close: Element): HTMLCanvasElement | null {
  const place = box.getBoundingClientRect();
  const canvas = document.createElement('canvas');
  // Rounded up so that no edge is lost: a width of 320.4 gives 321 pixels, while the shapes below
  // keep the exact size.
  canvas.width = Math.ceil(place.width);
  canvas.height = Math.ceil(place.height);
  // A box without width or height, as when it is not displayed, yields null, and the caller then
  // hides it without particles.
  const picture = canvas.width && canvas.height ? canvas.getContext('2d') : null;
  if (!picture) return null;
  const style = getComputedStyle(box);
  const radius = Number.parseFloat(style.borderTopLeftRadius);
  picture.beginPath();
  picture.roundRect(0, 0, place.width, place.height, Number.isFinite(radius) ? radius : usualRadius);
  // Must precede the fill, or the background would cover the corners outside the rounding.
  picture.clip();
  picture.fillStyle = style.backgroundColor;
  picture.fillRect(0, 0, place.width, place.height);
  picture.fillStyle = style.color;
  picture.font = `${style.fontWeight} ${style.fontSize} ${style.fontFamily}`;
  picture.textBaseline = 'middle';
  drawCharacters(picture, copy, place);
  const key = close.getBoundingClientRect();
  picture.font = 'bold 25px sans-serif';
  // Set only after the characters, which are placed by their left edge.
  picture.textAlign = 'center';
  picture.fillText('×', key.left + key.width / 2 - place.left, key.top + key.height / 2 - place.top);
  return canvas;
}

/** Each character where the browser has put it, so that wrapped lines stay wrapped. */
function drawCharacters(picture: CanvasRenderingContext2D, copy: Element, place: DOMRect): void {
  const texts = document.createTreeWalker(copy, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  while (texts.nextNode()) {
    const node = texts.currentNode;
    let offset = 0;
    for (const character of node.textContent ?? '') {
      range.setStart(node, offset);
      // The loop goes by code points but a range counts UTF-16 units, so an emoji of two units
      // moves the offset by 2.
      offset += character.length;
      range.setEnd(node, offset);
      const at = range.getBoundingClientRect();
      // Characters without width, such as collapsed spaces, are passed over. Subtracting the box's
      // place turns window coordinates into canvas ones.
      if (at.width > 0) picture.fillText(character, at.left - place.left, at.top + at.height / 2 - place.top);
    }
  }
}
