/*
 * Runs the employee scanner for the person who is signed in and gives it a decoder that sends
 * pictures to the server. The right to see products is checked before the device is asked for its
 * camera, and the person is checked again after that wait and before each picture.
 */
import { staffPaths } from '../../../../contract/staff-page';
import { $ } from '../../../core/dom';
import { barcodeStartErrorMessage } from '../../../inquiry/camera-start/messages';
import { holdPerson, requireSamePerson, staff, staffRequest } from '../session';
import type { DecodedFrame } from './scanner';

const widestFrame = 960;
const quality = 0.65;
const notAllowed = '您没有查看商品的权限，请联系店主开通。';
const purpose = { action: 'product' };

/** The server reads the codes that the device itself can't. */
function frameDecoder(checkPerson: () => void): (video: HTMLVideoElement) => Promise<DecodedFrame> {
  const canvas = document.createElement('canvas');
  return async (video) => {
    checkPerson();
    // A picture 1920 wide is halved, so 1920 by 1080 becomes 960 by 540; a smaller one isn't
    // enlarged.
    const scale = Math.min(1, widestFrame / video.videoWidth);
    canvas.width = Math.round(video.videoWidth * scale) || 0;
    canvas.height = Math.round(video.videoHeight * scale) || 0;
    // A video that has no size yet gives 0 here: nothing is sent, and the scanner tries the next
    // picture.
    if (!canvas.width || !canvas.height) return { found: false };
    canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
    const [, image = ''] = canvas.toDataURL('image/jpeg', quality).split(',');
    return staffRequest<DecodedFrame>(staffPaths.decodeFrame, { ...purpose, image });
  };
}

/** False when the scan has ended before the camera ran; `onClose` is told of every later end. */
export async function scanWithCamera(onCode: (code: string) => unknown, onClose = () => {}): Promise<boolean> {
  if (!staff.permissions.includes('view_products')) throw new Error(notAllowed);
  const video = $<HTMLVideoElement>('#staffVideo');
  const scanner = window.VarnoEmployeeScanner;
  if (!video || !scanner) return false;
  // Taken before the first wait, so that a change of person during the authorization is noticed.
  const [isSamePerson, checkPerson] = [holdPerson(), requireSamePerson()];
  await window.NativeIdentity?.call('camera.authorize', purpose);
  checkPerson();
  try {
    await scanner.start(video, onCode, isSamePerson, frameDecoder(checkPerson));
  } catch (error) {
    // The browser's own words are English.
    throw error instanceof DOMException ? new Error(barcodeStartErrorMessage(error)) : error;
  }
  // `start` also finishes quietly when its scan was ended early; an empty `srcObject` tells the
  // two apart.
  if (!video.srcObject) return false;
  video.addEventListener('emptied', onClose, { once: true });
  return true;
}
