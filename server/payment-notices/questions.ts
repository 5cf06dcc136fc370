import { paymentRecords } from './records/snapshot';

/** Answered in a reader thread. */
export const paymentQuestions = { paymentRecords };
