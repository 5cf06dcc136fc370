/** What a product can have as its barcode. */
export const barcodeForm = /^\d{1,32}$/;

export const isBarcode = (code: string): boolean => barcodeForm.test(code);
