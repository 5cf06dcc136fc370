import { state } from '../../core/state';
import type { CameraStage } from './services';

/** The camera is started anew at each opening and for each change of cameras. What belongs to an earlier start is void. */

export function barcodeCameraIsCurrent(generation: number): boolean {
  return generation === state.barcodeCameraGeneration && Boolean(state.barcodeScannerPhase) && !document.hidden;
}

class CameraTimeout extends Error {
  readonly stage: CameraStage;
  constructor(stage: CameraStage) {
    super(`Camera timeout: ${stage}`);
    this.name = 'TimeoutError';
    this.stage = stage;
  }
}

/** Where the start had come to when it failed. */
export function failedStage(error: unknown): CameraStage | undefined {
  return error instanceof CameraTimeout ? error.stage : state.barcodeScanTiming?.stage;
}

/** Waits for one step of the start, but not for ever, and no longer than the camera is wanted. */
export async function awaitBarcodeCameraStep<Answer>(
  step: Promise<Answer>,
  stage: CameraStage,
  generation: number,
  limitMs: number,
): Promise<Answer> {
  if (state.barcodeScanTiming && generation === state.barcodeCameraGeneration) state.barcodeScanTiming.stage = stage;
  const hooks = state.barcodeCameraCancelHooks;
  let cancel = (): void => {};
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = new Promise<never>((_, fail) => {
    cancel = () => fail(new DOMException('The camera is no longer wanted.', 'AbortError'));
    timer = setTimeout(() => fail(new CameraTimeout(stage)), limitMs);
  });
  hooks.add(cancel);
  try {
    return await Promise.race([step, end]);
  } finally {
    hooks.delete(cancel);
    clearTimeout(timer);
  }
}

export function invalidateBarcodeCameraOperation(): void {
  state.barcodeCameraGeneration += 1;
  state.barcodeCameraAbort?.abort();
  for (const cancel of state.barcodeCameraCancelHooks) cancel();
  state.barcodeCameraOpening = null;
  window.clearTimeout(state.barcodeScanLoopTimer);
  state.barcodeScanDecoding = false;
  state.barcodeScanAccepting = false;
}
