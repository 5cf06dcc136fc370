import { provideLater } from '../../core/later-areas';

/** Reading barcodes loads later: the camera, which asks for it, takes longer to start. */
export function provideBarcodeReadingPending(): void {
  provideLater('barcode-reading', 'prepareBarcodeReading', 'decodeBarcodeFrame', 'scanBarcodeVideoFrame');
}
