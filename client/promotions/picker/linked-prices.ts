/*
 * Keeps one lookup at a time for a linked price code and asks the server for its barcodes after a
 * pause in typing. The caller gets the lookup object at once; the answer is written into that same
 * object, and the callback tells when to look at it again.
 */
import { inquiryPaths } from '../../../contract/inquiry';
import { connectionErrorText } from '../../core/connection-errors';
import { services } from '../../core/services';
import { holdPlace } from '../../core/sessions/product-place';

const quietMs = 220;

/**
 * With neither barcodes nor error, the answer is still awaited.
 */
interface Lookup {
  readonly code: string;
  readonly isSameShop: () => boolean;
  barcodes?: ReadonlySet<string>;
  error?: string;
}

/** Which products change their price together: the server knows, by the code that they share. */
export class LinkedPrices {
  readonly #answered: () => void;
  #lookup: Lookup | null = null;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(answered: () => void) {
    this.#answered = answered;
  }

  forget(): void {
    clearTimeout(this.#timer);
    this.#lookup = null;
  }

  /** What is known of a code. Unless at once, it is asked for when the user has stopped typing. */
  find(code: string, atOnce: boolean): Readonly<Lookup> {
    const known = this.#lookup;
    // An equal code in the same shop is not asked for twice, unless the last try failed and an
    // answer is wanted at once.
    if (known?.code === code && known.isSameShop() && !(atOnce && known.error)) return known;
    this.forget();
    const lookup: Lookup = { code, isSameShop: holdPlace() };
    this.#lookup = lookup;
    // If "K7" follows "K" within 220 ms, the timer for "K" is cleared and only "K7" is sent.
    this.#timer = setTimeout(() => void this.#ask(lookup), atOnce ? 0 : quietMs);
    return lookup;
  }

  async #ask(lookup: Lookup): Promise<void> {
    const isCurrent = (): boolean => lookup === this.#lookup && lookup.isSameShop();
    if (!isCurrent()) return;
    try {
      const path = `${inquiryPaths.similarProducts}?${new URLSearchParams({ code: lookup.code })}`;
      const reply = await services.api<{ items: { barcode: string }[] }>(path, {
        preserveDatabaseSessionOnForbidden: true,
      });
      if (!Array.isArray(reply?.items)) throw new Error('');
      lookup.barcodes = new Set(reply.items.map(({ barcode }) => String(barcode)));
    } catch (error) {
      lookup.error = connectionErrorText(error) || '价格联动没有查到，请用其他方式查找';
    }
    // A lookup that has been replaced or forgotten meanwhile ends here in silence.
    if (isCurrent()) this.#answered();
  }
}
