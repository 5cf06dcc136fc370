import { checkDigit } from '../../../client/core/values/ean13';

/** Gives each maker's products a number range of its own, as the issuing offices do: 779 Argentina, 690 to 699 China. */
export class BarcodeIssuer {
  private readonly issued = new Map<number, number>();

  next(maker: number, fromChina: boolean): string {
    const item = this.issued.get(maker) ?? 0;
    this.issued.set(maker, item + 1);
    const country = fromChina ? String(690 + (maker % 10)) : '779';
    // A stride without a common divisor with 100000 reaches every item number once.
    const number = String((item * 37 + maker * 101) % 100_000).padStart(5, '0');
    const first12 = `${country}${String(3000 + maker)}${number}`;
    return `${first12}${checkDigit(first12)}`;
  }
}
