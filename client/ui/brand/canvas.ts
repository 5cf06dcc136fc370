/*
 * Draws the particle picture on a plain 2D canvas by writing into a pixel buffer. The texture is
 * read once, and a plan divides it into cells, one for each particle. For a given time the buffer
 * is cleared, then cells that haven't started are copied as they are, while the others are drawn
 * at their computed place in their colour from the texture. The finished buffer goes to the canvas
 * in one step, and nothing is drawn after disposal.
 */
import type { ParticlePlan, ParticleRenderer } from '../services';
import { clampedStep, createPlan, particleNumbers, pointAt } from './plan';

interface Pixels {
  width: number;
  height: number;
  data: Uint8ClampedArray;
}

/** Where the pixels of each column or row of cells begin, and where the last one ends. */
function cuts(cells: number, pixels: number): number[] {
  // Neighbours share a cut, so rounding leaves neither gap nor overlap: 3 cells over 10 pixels are
  // cut at 0, 3, 6 and 10.
  return Array.from({ length: cells + 1 }, (_, cell) => Math.floor((cell * pixels) / cells));
}

/** For devices without a GPU context: thirty pictures a second, drawn pixel by pixel. */
export function createCanvasRenderer(
  canvas: HTMLCanvasElement,
  texture: HTMLCanvasElement,
  width: number,
  height: number,
  margin: number,
): ParticleRenderer {
  const picture = texture.getContext('2d')?.getImageData(0, 0, texture.width, texture.height);
  const context = canvas.getContext('2d');
  if (!picture || !context) throw new Error('No particle canvas');
  canvas.width = Math.ceil(width + 2 * margin);
  canvas.height = Math.ceil(height + 2 * margin);
  const buffer = context.createImageData(canvas.width, canvas.height);
  const plan = createPlan(width, height);
  const draw = particleDrawing(plan, picture, buffer, Math.round(margin));

  let disposed = false;
  return {
    canvas,
    plan,
    mode: '2d',
    minInterval: 1000 / 30,
    render(time) {
      if (disposed) return;
      buffer.data.fill(0);
      draw(time);
      context.putImageData(buffer, 0, 0);
    },
    dispose() {
      disposed = true;
    },
  };
}

function particleDrawing(plan: ParticlePlan, picture: Pixels, buffer: Pixels, margin: number): (time: number) => void {
  const { cols, rows, w, h, data } = plan;
  const columns = cuts(cols, picture.width);
  const lines = cuts(rows, picture.height);
  // One array serves all particles: it is filled anew for each and must be used before the next.
  const state = new Float32Array(6);

  const copyCell = (column: number, row: number): void => {
    const left = columns[column] ?? 0;
    const right = columns[column + 1] ?? left;
    for (let y = lines[row] ?? 0; y < (lines[row + 1] ?? 0); y += 1) {
      const from = y * picture.width;
      // Nothing is clipped here, so the picture with its margin has to fit the buffer.
      const to = (y + margin) * buffer.width + left + margin;
      buffer.data.set(picture.data.subarray((from + left) * 4, (from + right) * 4), to * 4);
    }
  };
  const colourPlace = (homeX: number, homeY: number): number => {
    // A home on the far edge would fall one pixel outside, hence the limit.
    const x = Math.min(picture.width - 1, Math.floor((homeX * picture.width) / w));
    const y = Math.min(picture.height - 1, Math.floor((homeY * picture.height) / h));
    return (y * picture.width + x) * 4;
  };

  return (time) => {
    for (let index = 0; index < plan.count; index += 1) {
      const own = index * particleNumbers;
      // Until its own start a particle is a still cell, copied over whatever particles before it
      // have drawn there. With 5 columns, index 12 is column 2 of row 2.
      if (time <= (data[own + 4] ?? 0)) {
        copyCell(index % cols, Math.floor(index / cols));
        continue;
      }
      pointAt(plan, index, time, state);
      if ((state[3] ?? 0) > 0) {
        drawParticle(buffer, margin, state, picture.data, colourPlace(data[own] ?? 0, data[own + 1] ?? 0));
      }
    }
  };
}

/** One particle over what is there already, its edges as soft as the pixels that it covers in part. */
function drawParticle(
  buffer: Pixels,
  margin: number,
  [homeX = 0, homeY = 0, size = 0, opacity = 0, , disc = 0]: ArrayLike<number> & Iterable<number>,
  colours: Uint8ClampedArray,
  colour: number,
): void {
  const x = homeX + margin;
  const y = homeY + margin;
  const half = size / 2;
  const strength = (opacity * (colours[colour + 3] ?? 0)) / 255;
  const lastColumn = Math.min(buffer.width, Math.ceil(x + half));
  const lastLine = Math.min(buffer.height, Math.ceil(y + half));
  for (let line = Math.max(0, Math.floor(y - half)); line < lastLine; line += 1) {
    const coveredLine = Math.min(line + 1, y + half) - Math.max(line, y - half);
    for (let column = Math.max(0, Math.floor(x - half)); column < lastColumn; column += 1) {
      const covered = coveredLine * (Math.min(column + 1, x + half) - Math.max(column, x - half));
      const distance = Math.hypot(column + 0.5 - x, line + 0.5 - y) / size;
      // With disc at 0 the particle stays a square; at 1 it fades out between 0.3 and 0.5 of its
      // size from the centre.
      const alpha = strength * covered * (1 - disc * clampedStep((distance - 0.3) / 0.2));
      if (alpha > 0) blend(buffer.data, (line * buffer.width + column) * 4, colours, colour, alpha);
    }
  }
}

function blend(pixels: Uint8ClampedArray, to: number, colours: Uint8ClampedArray, from: number, alpha: number): void {
  // What is below counts by what the new colour lets through: 200 at alpha 0.5 over an opaque 100
  // gives 150. The caller passes an alpha above 0, so the division is never by zero.
  const below = ((pixels[to + 3] ?? 0) / 255) * (1 - alpha);
  const all = alpha + below;
  for (let part = 0; part < 3; part += 1) {
    pixels[to + part] = ((colours[from + part] ?? 0) * alpha + (pixels[to + part] ?? 0) * below) / all;
  }
  pixels[to + 3] = all * 255;
}
