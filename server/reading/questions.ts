import type { Database } from 'better-sqlite3';
import { backupQuestions } from '../backup/questions';
import { batchPriceQuestions } from '../batch-prices/questions';
import { checkoutQuestions } from '../checkout/questions';
import { hostQuestions } from '../host/questions';
import { inquiryQuestions } from '../inquiry/questions';
import { labelQuestions } from '../label-print/questions';
import { paymentQuestions } from '../payment-notices/questions';
import { purchaseQuestions } from '../purchase/questions';
import { salesQuestions } from '../sales/questions';
import { scaleLabelQuestions } from '../scale-labels/questions';

/**
 * What reader threads can be asked. A question gets a store's database, which it may only read and in which nothing changes
 * meanwhile, and at most one input. Input and answer are copied from thread to thread: plain values, or the bytes of a JSON
 * text where an answer is long.
 */
export const questions = {
  ...inquiryQuestions,
  ...purchaseQuestions,
  ...salesQuestions,
  ...paymentQuestions,
  ...backupQuestions,
  ...hostQuestions,
  ...checkoutQuestions,
  ...batchPriceQuestions,
  ...labelQuestions,
  ...scaleLabelQuestions,
};

type Questions = typeof questions;
export type QuestionName = keyof Questions;
export type Input<Name extends QuestionName> =
  Parameters<Questions[Name]> extends [Database, ...infer Given] ? Given : never;
export type Answer<Name extends QuestionName> = ReturnType<Questions[Name]>;
