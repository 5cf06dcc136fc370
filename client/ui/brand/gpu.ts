/*
 * Draws the plan's particles as WebGL points, with the motion worked out in the vertex shader, so
 * a frame only clears, sets the time and draws. createGpuRenderer sizes the canvas, links the two
 * shaders, uploads the plan's numbers and the picture once, and returns a renderer that keeps
 * these until dispose. A shader that doesn't compile or link throws, which sends `create` in
 * particles.ts to the plain canvas.
 */
import type { ParticleRenderer } from '../services';
import { createPlan, particleNumbers } from './plan';

/** `pointAt` for the GPU. A particle that hasn't started covers its cell and a hair more, so that the picture is whole. */
const pointStage = `
attribute vec2 home;
attribute vec2 place;
attribute vec4 flight;
attribute vec4 swirl;
uniform float time;
uniform vec2 area;
uniform vec2 cell;
uniform float margin;
uniform float grain;
uniform float scale;
varying vec2 texturePlace;
varying vec3 look;
varying float waiting;

float eased(float value) {
  float share = clamp(value, 0.0, 1.0);
  return share * share * (3.0 - 2.0 * share);
}

void main() {
  float progress = clamp((time - flight.x) / flight.y, 0.0, 1.0);
  float drifted = progress * (0.75 + 0.25 * progress);
  float angle = swirl.y + progress * swirl.z;
  float x = home.x + flight.z * drifted * (0.85 + 0.18 * sin(time / 230.0))
    + swirl.x * (sin(angle) - sin(swirl.y)) * progress;
  float y = home.y + flight.w * drifted + 0.85 * swirl.x * (cos(angle) - cos(swirl.y)) * progress
    + 6.0 * progress * sin(15.0 * progress + swirl.y);
  float size = grain * (1.0 - 0.55 * eased(progress)) * (1.0 - 0.35 * swirl.w * eased(progress / 0.12));
  waiting = progress > 0.0 ? 0.0 : 1.0;
  if (waiting > 0.5) size = max(cell.x, cell.y) + 2.0 / scale;
  vec2 shown = (vec2(x, y) + margin) / area;
  gl_Position = vec4(2.0 * shown.x - 1.0, 1.0 - 2.0 * shown.y, 0.0, 1.0);
  gl_PointSize = size * scale;
  texturePlace = place;
  look = vec3(1.0 - eased((progress - 0.4) / 0.6), eased(progress / 0.15), size);
}`;

/**
 * A waiting particle's point is larger than its cell, so what lies more than 0.1 beyond the cell
 * is cut away, and `reach` grows with the point to keep the picture at its own scale. Once it
 * moves, it samples one grain's span, and its edge softens into a disc as look.y goes to 1.
 * Offsets run down the point but up the flipped texture, hence the minus. Fading scales all four
 * channels because the colours are premultiplied.
 */
const colourStage = `
precision highp float;
uniform sampler2D picture;
uniform vec2 cell;
uniform vec2 span;
uniform float grain;
varying vec2 texturePlace;
varying vec3 look;
varying float waiting;

void main() {
  vec2 offset = gl_PointCoord - 0.5;
  vec2 reach = span;
  if (waiting > 0.5) {
    vec2 beyond = abs(offset) * look.z - 0.5 * cell;
    if (max(beyond.x, beyond.y) > 0.1) discard;
    reach = span * look.z / grain;
  }
  vec4 colour = texture2D(picture, texturePlace + vec2(offset.x, -offset.y) * reach);
  float shape = 1.0 - look.y * smoothstep(0.30, 0.50, length(offset));
  colour *= look.x * shape;
  if (colour.a < 0.002) discard;
  gl_FragColor = colour;
}`;

/**
 * Name, number of floats and first slot among a particle's twelve numbers. The slots must follow
 * the order in which createPlan writes them: flight takes 4 to 7, which are delay, lifetime and
 * drift.
 */
const attributes = [
  ['home', 2, 0],
  ['place', 2, 2],
  ['flight', 4, 4],
  ['swirl', 4, 8],
] as const;

function compiled(gl: WebGLRenderingContext, type: number, source: string): WebGLShader {
  const shader = gl.createShader(type);
  if (!shader) throw new Error('No particle shader');
  gl.shaderSource(shader, source);
  gl.compileShader(shader);
  if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) throw new Error(gl.getShaderInfoLog(shader) ?? '');
  return shader;
}

function linkedProgram(gl: WebGLRenderingContext): WebGLProgram {
  const program = gl.createProgram();
  const stages = [compiled(gl, gl.VERTEX_SHADER, pointStage), compiled(gl, gl.FRAGMENT_SHADER, colourStage)];
  for (const stage of stages) gl.attachShader(program, stage);
  gl.linkProgram(program);
  // The linked program keeps its shaders; marked now, they go when it is deleted.
  for (const stage of stages) gl.deleteShader(stage);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) throw new Error(gl.getProgramInfoLog(program) ?? '');
  return program;
}

function uploadPicture(gl: WebGLRenderingContext, picture: HTMLCanvasElement): WebGLTexture {
  const texture = gl.createTexture();
  gl.bindTexture(gl.TEXTURE_2D, texture);
  // Flipped, the picture's top lies at 1, as createPlan's `1 - y / height` expects.
  gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true);
  gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
  // A picture whose sides aren't powers of two can only be sampled in WebGL 1 with clamped edges
  // and no mipmaps.
  for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(gl.TEXTURE_2D, side, gl.CLAMP_TO_EDGE);
  for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) {
    gl.texParameteri(gl.TEXTURE_2D, filter, gl.LINEAR);
  }
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, picture);
  return texture;
}

/** All particles in one call a frame. */
export function createGpuRenderer(
  gl: WebGLRenderingContext,
  canvas: HTMLCanvasElement,
  picture: HTMLCanvasElement,
  width: number,
  height: number,
  margin: number,
): ParticleRenderer {
  const plan = createPlan(width, height);
  // The canvas gets at most 1.5 pixels for a CSS pixel: a 430 by 522 picture with a margin of 176
  // needs 782 by 874 CSS pixels, so at most 1173 by 1311 on the canvas.
  const scale = Math.min(1.5, window.devicePixelRatio || 1);
  const area = [width + 2 * margin, height + 2 * margin] as const;
  canvas.width = Math.ceil(area[0] * scale);
  canvas.height = Math.ceil(area[1] * scale);
  gl.viewport(0, 0, canvas.width, canvas.height);

  const program = linkedProgram(gl);
  gl.useProgram(program);
  const buffer = gl.createBuffer();
  gl.bindBuffer(gl.ARRAY_BUFFER, buffer);
  gl.bufferData(gl.ARRAY_BUFFER, plan.data, gl.STATIC_DRAW);
  const bytes = Float32Array.BYTES_PER_ELEMENT;
  const locations = attributes.map(([name, size, slot]) => {
    const location = gl.getAttribLocation(program, name);
    gl.enableVertexAttribArray(location);
    // A particle takes 12 × 4 = 48 bytes; swirl, at slot 8, starts at byte 32.
    gl.vertexAttribPointer(location, size, gl.FLOAT, false, particleNumbers * bytes, slot * bytes);
    return location;
  });
  const texture = uploadPicture(gl, picture);

  const uniform = (name: string): WebGLUniformLocation | null => gl.getUniformLocation(program, name);
  gl.uniform1i(uniform('picture'), 0);
  // Taken from the rounded canvas and not from `area`, so that a CSS pixel keeps its exact size
  // after the rounding up.
  gl.uniform2f(uniform('area'), canvas.width / scale, canvas.height / scale);
  gl.uniform2f(uniform('cell'), width / plan.cols, height / plan.rows);
  gl.uniform2f(uniform('span'), plan.step / width, plan.step / height);
  gl.uniform1f(uniform('margin'), margin);
  gl.uniform1f(uniform('grain'), plan.step);
  gl.uniform1f(uniform('scale'), scale);
  const time = uniform('time');
  gl.enable(gl.BLEND);
  // The picture's colours are multiplied with their alpha, and the page expects the canvas that way too.
  gl.blendFuncSeparate(gl.ONE, gl.ONE_MINUS_SRC_ALPHA, gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
  gl.clearColor(0, 0, 0, 0);

  let disposed = false;
  return {
    canvas,
    plan,
    mode: 'webgl',
    minInterval: 0,
    render(now) {
      // On a lost context the calls below would do nothing without a word; throwing lets the
      // dissolve close the card at once.
      if (disposed || gl.isContextLost()) throw new Error('Particle context ended');
      gl.clear(gl.COLOR_BUFFER_BIT);
      gl.uniform1f(time, now);
      gl.drawArrays(gl.POINTS, 0, plan.count);
    },
    dispose() {
      if (disposed) return;
      disposed = true;
      for (const location of locations) gl.disableVertexAttribArray(location);
      // A program in use is only marked for deletion, so it is released first.
      gl.useProgram(null);
      gl.bindBuffer(gl.ARRAY_BUFFER, null);
      gl.bindTexture(gl.TEXTURE_2D, null);
      gl.deleteProgram(program);
      gl.deleteBuffer(buffer);
      gl.deleteTexture(texture);
    },
  };
}
