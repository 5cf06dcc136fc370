/*
 * Runs the camera half of the photo dialog: it resets the dialog to the live view, asks for a
 * stream, plays it and lets the shutter work once the picture moves. A shot is encoded from the
 * video element and handed on to be shown as the captured photo. The dialog can close or the
 * product change during each wait, so validity is asked again before anything is touched.
 */
import { endRetouch, isValid, messageOf, type PhotoCapture, say, showInDialog, stopCamera } from './capture';
import { encode, showCaptured } from './captured';

/**
 * Ideal values are wishes, not conditions: a device with only a front camera or a smaller picture
 * still gets a stream.
 */
const wanted: MediaStreamConstraints = {
  audio: false,
  video: { facingMode: { ideal: 'environment' }, width: { ideal: 1920 }, height: { ideal: 1080 } },
};

const noCamera = '没有找到相机，可以改用“选择图片”';
const failures: Record<string, string> = {
  NotAllowedError: '没有相机权限，请在系统设置里允许使用相机后重试',
  NotFoundError: noCamera,
  NotReadableError: '相机正被其他程序使用，请关闭后重试',
};

function failureText(error: unknown): string {
  const known = error instanceof Error ? failures[error.name] : undefined;
  return known ?? messageOf(error, '相机没有打开，请重试');
}

function showCameraView(capture: PhotoCapture): void {
  endRetouch(capture);
  stopCamera(capture);
  showInDialog(capture, null);
  capture.isChanging = false;
  capture.video.hidden = false;
  // The key is hidden but enabled again, because a retouch that was cut short may have left it
  // disabled and showing a photo later only unhides it.
  Object.assign(capture.use, { hidden: true, disabled: false });
  capture.retake.hidden = true;
  Object.assign(capture.shutter, { hidden: false, disabled: true });
  say(capture, '正在打开相机…');
}

export async function startCamera(capture: PhotoCapture): Promise<void> {
  if (!isValid(capture)) return;
  showCameraView(capture);
  try {
    // Pages that came over plain http have no camera.
    if (!navigator.mediaDevices?.getUserMedia) throw new Error('这个页面不能使用相机，可以改用“选择图片”');
    const stream = await navigator.mediaDevices.getUserMedia(wanted);
    // The permission prompt can outlast the dialog. The stream isn't in the capture yet, so
    // closing couldn't stop it, and the camera would stay on.
    if (!isValid(capture)) {
      for (const track of stream.getTracks()) track.stop();
      return;
    }
    capture.stream = stream;
    capture.video.srcObject = stream;
    await capture.video.play();
    if (!isValid(capture)) return;
    say(capture, '对准商品后点击拍照');
    capture.shutter.disabled = false;
  } catch (error) {
    // Closing the dialog also makes a pending play() fail; that is no error to report.
    if (!isValid(capture)) return;
    stopCamera(capture);
    say(capture, failureText(error));
    capture.shutter.hidden = true;
    capture.retake.hidden = false;
  }
}

export async function takePhoto(capture: PhotoCapture): Promise<void> {
  if (!isValid(capture)) return;
  capture.shutter.disabled = true;
  say(capture, '正在处理照片…');
  try {
    await showCaptured(capture, await encode(capture.video));
  } catch (error) {
    if (!isValid(capture)) return;
    say(capture, messageOf(error, '照片没有处理成功，请重试'));
    capture.shutter.disabled = false;
  }
}
