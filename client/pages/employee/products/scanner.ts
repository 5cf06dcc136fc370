import { isAndroidApp } from '../../../core/host/mode';
import type { PlatformBarcodeDetector } from '../../../inquiry/barcode-reading/services';

/** The camera reads one code: by itself where the browser can, else by whoever decodes its pictures. */

export interface DecodedFrame {
  found: boolean;
  barcode?: string;
}

type Decode = (video: HTMLVideoElement) => Promise<DecodedFrame>;

interface EmployeeScanner {
  /** Done when the camera runs, or when the scan has ended before. Fails with a message for the user. */
  readonly start: (
    video: HTMLVideoElement,
    onCode: (code: string) => void,
    isCurrent: () => boolean,
    decode?: Decode,
  ) => Promise<void>;
  readonly stop: () => void;
}

declare global {
  interface Window {
    VarnoEmployeeScanner?: EmployeeScanner;
  }
}

const formats = ['code_128', 'code_39', 'upc_a', 'upc_e', 'ean_13', 'ean_8', 'itf'];
const noDecoder = '这台设备不能用相机读条码，请输入条码。';

/** Raised whenever a scan ends: what was begun for an older one does nothing any more. */
let generation = 0;
let camera: MediaStream | null = null;
let shown: HTMLVideoElement | null = null;

const release = (stream: MediaStream | null): void => {
  for (const track of stream?.getTracks() ?? []) track.stop();
};

function stop(): void {
  generation += 1;
  release(camera);
  if (shown) {
    shown.srcObject = null;
    shown.hidden = true;
  }
  camera = null;
  shown = null;
}

function createDetector(): PlatformBarcodeDetector | null {
  if (isAndroidApp() || !window.BarcodeDetector) return null;
  try {
    return new window.BarcodeDetector({ formats });
  } catch {
    return null;
  }
}

/** One scan, from the key that begins it to its end. */
interface Scan {
  readonly video: HTMLVideoElement;
  isLive(): boolean;
  end(): void;
  /** Empty while the picture shows no code. */
  read(): Promise<string>;
  onCode(code: string): void;
}

function frameReader(video: HTMLVideoElement, decode?: Decode): Scan['read'] {
  let detector = createDetector();
  if (!detector && !decode) throw new Error(noDecoder);
  return async () => {
    try {
      if (detector) return (await detector.detect(video))[0]?.rawValue ?? '';
    } catch {
      detector = null;
    }
    const frame = await decode?.(video);
    return frame?.found ? (frame.barcode ?? '') : '';
  };
}

async function showCamera({ video, isLive, end }: Scan): Promise<void> {
  const stream = await navigator.mediaDevices.getUserMedia({
    video: { facingMode: { ideal: 'environment' } },
    audio: false,
  });
  if (!isLive()) {
    release(stream);
    return;
  }
  camera = stream;
  shown = video;
  video.srcObject = stream;
  video.hidden = false;
  try {
    await video.play();
  } catch (error) {
    // Whoever closed the camera meanwhile needn't hear of it.
    if (!isLive()) return;
    end();
    throw error;
  }
}

/** Picture after picture, each once the one before has been read. */
async function look(scan: Scan): Promise<void> {
  if (!scan.isLive()) return scan.end();
  try {
    const code = await scan.read();
    if (!code && scan.isLive()) {
      requestAnimationFrame(() => void look(scan));
      return;
    }
    const isWanted = scan.isLive();
    scan.end();
    if (isWanted) scan.onCode(code);
  } catch {
    // The picture has gone: the person starts again.
    scan.end();
  }
}

const start: EmployeeScanner['start'] = async (video, onCode, isCurrent, decode) => {
  stop();
  const mine = generation;
  const scan: Scan = {
    video,
    isLive: () => mine === generation && isCurrent(),
    end: () => {
      if (mine === generation) stop();
    },
    read: frameReader(video, decode),
    onCode,
  };
  await showCamera(scan);
  requestAnimationFrame(() => void look(scan));
};

export function publishEmployeeScanner(): void {
  window.VarnoEmployeeScanner = Object.freeze({ start, stop });
  window.addEventListener('pagehide', stop);
}
