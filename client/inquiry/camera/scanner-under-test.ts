import { vi } from 'vitest';
import { provide, services } from '../../core/services';
import { beginState, state } from '../../core/state';
import '../../ui/look/base.css';
import { element } from '../../ui/page-under-test';
import { inquiryState } from '../state';
import panel from './panel.html?raw';
import { provideCameraPending } from './pending';
import { start } from './start';

/** For tests: a page with a scanner before a camera. What it sees doesn't matter: the tests say which code was read. */

export const cameras: MediaStream[] = [];
export const getUserMedia = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
const picture = Object.assign(document.createElement('canvas'), { width: 320, height: 180 });

/**
 * The stream is kept in `cameras`, so that isOn can find one that still runs and a test can reach
 * its tracks.
 */
export async function camera(): Promise<MediaStream> {
  picture.getContext('2d')?.fillRect(0, 0, 320, 180);
  const stream = picture.captureStream();
  cameras.push(stream);
  return stream;
}

export const isOn = (): boolean => cameras.some(({ active }) => active);
/**
 * While the panel is preparing it counts as closed, as the user sees nothing of it yet.
 */
export const isOpen = (): boolean => element('#barcodeScannerDialog').matches(':not(.hidden, .preparing)');
export const read = (code: string): Promise<boolean> =>
  services.acceptScannedBarcode(code, state.barcodeCameraGeneration);

export const inquiry = { runInquirySearch: vi.fn(async () => {}), notice: vi.fn() };

/** Once a file: what closes the scanner is heard for the page's life. */
export function openScannerPage(): void {
  beginState(inquiryState);
  provide({
    ...inquiry,
    prepareBarcodeReading: async () => {},
    decodeBarcodeFrame: async () => undefined,
    scanBarcodeVideoFrame: async () => {},
  });
  document.body.innerHTML = `${panel}
    <section class="tab-panel active" id="priceSearch">
      <input id="globalSearchInput"><button id="openBarcodeScanner"></button><p class="hidden" id="cameraStatus"></p>
    </section>
    <dialog id="labels"><button></button></dialog>`;
  provideCameraPending();
  start();
}

export function putCameraBack(): void {
  // The reset also drops one-time answers that a test has queued but not used; clearing the calls
  // alone would leave them to the next test.
  getUserMedia.mockReset().mockImplementation(camera);
  localStorage.clear();
  cameras.length = 0;
}

export async function closeScanner(): Promise<void> {
  services.stopBarcodeScanner();
  // The step back in the history arrives later than the stop; without this wait the next test
  // would begin with it under way.
  await state.barcodeScannerBackPending?.arrived;
  vi.useRealTimers();
  vi.clearAllMocks();
}
