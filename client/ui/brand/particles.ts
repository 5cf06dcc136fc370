import type { BrandParticles } from '../services';
import { createCanvasRenderer } from './canvas';
import { createGpuRenderer } from './gpu';
import { createPlan, pointAt } from './plan';

const contextOptions: WebGLContextAttributes = {
  alpha: true,
  premultipliedAlpha: true,
  antialias: false,
  depth: false,
  stencil: false,
};

/** On the GPU where there is one, else on a plain canvas. */
const create: BrandParticles['create'] = (canvas, texture, width, height, margin) => {
  let gl: WebGLRenderingContext | null = null;
  try {
    gl = canvas.getContext('webgl', contextOptions);
    if (gl) return createGpuRenderer(gl, canvas, texture, width, height, margin);
  } catch {
    // The other way needs no GPU.
  }
  if (!gl) return createCanvasRenderer(canvas, texture, width, height, margin);
  // A canvas that has had one kind of context never gives another.
  gl.getExtension('WEBGL_lose_context')?.loseContext();
  const fresh = canvas.cloneNode(false);
  if (!(fresh instanceof HTMLCanvasElement)) throw new Error('No particle canvas');
  canvas.replaceWith(fresh);
  return createCanvasRenderer(fresh, texture, width, height, margin);
};

/** Dissolves any picture into particles. */
export function startBrandParticles(): void {
  window.VarnoBrandParticles = { createPlan: (width, height) => createPlan(width, height), pointAt, create };
}
