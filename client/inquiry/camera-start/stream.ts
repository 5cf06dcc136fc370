import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { discoverBarcodeCameras, forgetPreferredCamera, normalizeBarcodeCameraTrack, rememberCamera } from './choice';
import { errorText } from './messages';
import { awaitBarcodeCameraStep, barcodeCameraIsCurrent, invalidateBarcodeCameraOperation } from './operation';
import { markBarcodeScanTiming } from './timing';

/** From the request for a camera to its first picture, and back. */

const requestLimitMs = 15_000;
const previewLimitMs = 8000;
const size = { width: { ideal: 1280 }, height: { ideal: 720 } };
/** Each of many labels gets a small part of it. */
const sizeForMany = { width: { ideal: 1920 }, height: { ideal: 1080 } };

const preview = (): HTMLVideoElement | null => $<HTMLVideoElement>('#barcodeScannerVideo');

function stopTracks(stream: MediaStream | null | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

/** Nothing when the camera is no longer wanted by the time that the user allows it: then it goes off at once. */
async function requestStream(cameraId: string, generation: number): Promise<MediaStream | undefined> {
  let isAbandoned = false;
  const wantedSize = state.barcodeScanOptions?.wholePicture ? sizeForMany : size;
  const request = navigator.mediaDevices.getUserMedia({
    audio: false,
    video: {
      ...wantedSize,
      ...(cameraId ? { deviceId: { exact: cameraId } } : { facingMode: { ideal: 'environment' } }),
    },
  });
  const wanted = request.then((stream) => {
    if (!isAbandoned && barcodeCameraIsCurrent(generation)) return stream;
    stopTracks(stream);
    return undefined;
  });
  try {
    return await awaitBarcodeCameraStep(wanted, 'request', generation, requestLimitMs);
  } catch (error) {
    isAbandoned = true;
    throw error;
  }
}

async function openStream(cameraId: string, generation: number): Promise<MediaStream | undefined> {
  try {
    return await requestStream(cameraId, generation);
  } catch (error) {
    if (!barcodeCameraIsCurrent(generation)) return undefined;
    if (!cameraId || !/^(NotFoundError|OverconstrainedError)$/.test(errorText(error, 'name'))) throw error;
    // The remembered one is gone.
    forgetPreferredCamera();
    return requestStream('', generation);
  }
}

function showPicture(video: HTMLVideoElement, generation: number): void {
  markBarcodeScanTiming('frameMs', generation);
  const { videoWidth: width, videoHeight: height } = video;
  if (state.barcodeScanTiming) Object.assign(state.barcodeScanTiming, { width, height });
  video.parentElement?.style.setProperty('--barcode-video-ratio', String(width / height));
  video.parentElement?.classList.add('camera-ready');
}

/** Settles with the first real picture; to be asked before the camera is attached. */
function firstPicture(video: HTMLVideoElement, generation: number, signal: AbortSignal): Promise<void> {
  return new Promise((seen) => {
    const look = (): void => {
      if (signal.aborted || !barcodeCameraIsCurrent(generation)) return;
      if (video.videoWidth === 0 || video.readyState < HTMLMediaElement.HAVE_CURRENT_DATA) {
        video.requestVideoFrameCallback?.(look);
        return;
      }
      showPicture(video, generation);
      seen();
    };
    for (const name of ['loadeddata', 'canplay']) video.addEventListener(name, look, { signal });
    look();
  });
}

async function showStream(stream: MediaStream, generation: number): Promise<void> {
  const video = preview();
  if (!video) throw new Error('The scanner has no preview.');
  const end = new AbortController();
  try {
    const picture = firstPicture(video, generation, end.signal);
    // A preview with sound would need a tap of its own; the attribute alone doesn't count in a copied template.
    video.muted = true;
    video.srcObject = stream;
    markBarcodeScanTiming('playMs', generation);
    await awaitBarcodeCameraStep(video.play(), 'play', generation, previewLimitMs);
    await awaitBarcodeCameraStep(picture, 'frame', generation, previewLimitMs);
  } finally {
    end.abort();
  }
}

/** Phones take the camera away for a call, and cables come loose. */
function followTrackEnd(track: MediaStreamTrack | undefined, stream: MediaStream): void {
  const close = (): void => {
    if (state.barcodeCameraStream !== stream) return;
    services.stopBarcodeScanner();
    services.notice('摄像头断开了，请再点一次扫码。', true);
  };
  track?.addEventListener('ended', close);
  state.barcodeCameraTrackCleanup = () => track?.removeEventListener('ended', close);
}

/** Answers once the preview shows what the camera sees; nothing when the scanner has closed or begun anew meanwhile. */
export async function startBarcodeCamera(
  cameraId = '',
  remember = false,
  generation = state.barcodeCameraGeneration,
): Promise<{ currentId: string } | undefined> {
  markBarcodeScanTiming('requestMs', generation);
  const stream = await openStream(cameraId, generation);
  if (!stream) return undefined;
  state.barcodeCameraStream = stream;
  markBarcodeScanTiming('grantedMs', generation);
  const [track] = stream.getVideoTracks();
  const currentId = track?.getSettings().deviceId ?? cameraId;
  followTrackEnd(track, stream);
  await showStream(stream, generation);
  if (!barcodeCameraIsCurrent(generation)) return undefined;
  state.barcodeCameraCurrentId = currentId;
  if (remember) rememberCamera(currentId);
  if (track) window.VarnoBarcodeTorch?.attach(track);
  void normalizeBarcodeCameraTrack(track);
  void discoverBarcodeCameras(currentId, generation);
  return { currentId };
}

function resetBarcodeCameraPreview(): void {
  preview()?.parentElement?.classList.remove('camera-ready');
}

/** The light goes out, and the camera is free for others. */
export function releaseBarcodeCameraStream(): void {
  window.VarnoBarcodeTorch?.release();
  resetBarcodeCameraPreview();
  invalidateBarcodeCameraOperation();
  state.barcodeCameraTrackCleanup?.();
  state.barcodeCameraTrackCleanup = null;
  stopTracks(state.barcodeCameraStream);
  state.barcodeCameraStream = null;
  const video = preview();
  if (!video?.srcObject) return;
  video.pause();
  video.srcObject = null;
}
