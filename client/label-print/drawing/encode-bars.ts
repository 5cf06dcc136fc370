import JsBarcode from 'jsbarcode';

/** The modules of a barcode from left to right: 1 for a dark one, 0 for a light one. */
export function encodeBars(value: string, encoding: string): string {
  const drawn: { encodings?: { data: string }[] } = {};
  let isValid = false;
  const options = {
    format: encoding,
    // Else the code comes in pieces, with room for the digits between them.
    flat: true,
    displayValue: false,
    valid: (valid: boolean) => {
      isValid = valid;
    },
  };
  JsBarcode(drawn, value, options);
  if (!isValid || !drawn.encodings) throw new Error('条码格式或校验位无效');
  return drawn.encodings.map(({ data }) => data).join('');
}
