/*
 * Launches a shop with 200000 payments, signs in as its owner and times a set of questions about
 * them over two years. One question is asked beforehand, without being timed, because its answer
 * supplies the reference, the amount and the page count that the later ones need.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type MPRecordsSnapshot, paymentNoticePaths } from '../../contract/payment-notices.ts';
import { launchShop, password } from '../../journeys/shop-process.ts';
import { Visitor } from '../../server/shop-under-test.ts';
import { addDays, storeDay } from '../../server/store/store-time.ts';
import type { Figure } from './figures.ts';
import { timeQuestions } from './questions.ts';

const payments = 200_000;

/** How long an owner waits for the payments of two years, with their sums. */
export async function measurePayments(): Promise<Figure[]> {
  const shop = await launchShop({
    dataDir: mkdtempSync(join(tmpdir(), 'bench-shop-')),
    env: { DEMO_PAYMENTS: String(payments) },
  });
  try {
    const owner = new Visitor(shop.url);
    await owner.signIn('demo', 'bench-owner', password);
    const today = storeDay(Date.now());
    // Both ends count, so 729 days back makes 730 days in all.
    const first = addDays(today, -729);
    const days = `${paymentNoticePaths.records}?start=${first}&end=${today}`;
    const { body } = await owner.get<MPRecordsSnapshot>(days);
    // Reference and amount come from the same payment, the first on the page that has a reference.
    const { external_reference = '', amount_minor = 0 } = body.items.find((item) => item.external_reference) ?? {};
    // The keys describe the questions. The last page is rounded up: 201 payments at 50 a page
    // would end on page 5. Amounts are held in hundredths, so 1250 is searched as 12.5.
    const questions = {
      'sums and the newest payments': days,
      'the sums alone': `${days}&summary_only=true`,
      'the same from 10:30 to 17:45': `${paymentNoticePaths.records}?start=${first}T10:30&end=${today}T17:45`,
      'refused card payments of one terminal': `${days}&status=failures&method=cards&pos=704820012`,
      'the last page': `${days}&page=${Math.ceil(body.total / body.page_size)}`,
      'a payment by its reference': `${days}&query_mode=reference&query=${external_reference}`,
      'payments by their amount': `${days}&query_mode=amount&query=${amount_minor / 100}`,
    };
    return (await timeQuestions(owner, questions, 'at most 100')).figures;
  } finally {
    await shop.stop();
  }
}
