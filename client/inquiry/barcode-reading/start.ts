import { provide } from '../../core/services';
import { scanBarcodeVideoFrame } from './loop';
import { decodeBarcodeFrame, prepareBarcodeReading } from './reading';

/** Reads barcodes in the camera's picture: with the platform's reader, else our own, else the server's. */
export function start(): void {
  provide({ prepareBarcodeReading, decodeBarcodeFrame, scanBarcodeVideoFrame });
}
