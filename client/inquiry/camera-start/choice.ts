import { $ } from '../../core/dom';
import { state } from '../../core/state';
import { readText, removeStored, writeText } from '../../core/storage';
import { usableCameras, wantedSettings } from './choice-rules';
import { barcodeCameraIsCurrent } from './operation';

const preferredKey = 'varno-scanner-camera-v1';

export const preferredCamera = (): string => readText(preferredKey);
export const forgetPreferredCamera = (): void => removeStored(preferredKey);

export function rememberCamera(id: string): void {
  writeText(preferredKey, id);
}

/** Which cameras there are is told only after one of them has been allowed. */
export async function discoverBarcodeCameras(currentId: string, generation: number): Promise<void> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => []);
  if (!barcodeCameraIsCurrent(generation)) return;
  state.barcodeCameraDevices = usableCameras(devices.filter(({ kind }) => kind === 'videoinput'));
  state.barcodeCameraCurrentId = currentId;
  $('#switchBarcodeCamera')?.classList.toggle('hidden', state.barcodeCameraDevices.length < 2);
}

/** Codes are read from close by: no zoom, and a focus that follows the hand. */
export async function normalizeBarcodeCameraTrack(track: MediaStreamTrack | undefined): Promise<void> {
  if (!track || track.readyState === 'ended') return;
  try {
    const wanted = wantedSettings(track.getCapabilities(), track.getSettings());
    if (Object.keys(wanted).length > 0) await track.applyConstraints({ advanced: [wanted] });
  } catch {
    // It reads as it is.
  }
}
