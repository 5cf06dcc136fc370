import type { BankYuanQuote, PesoQuote } from '../../../contract/tools';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';

/** When a source says that it was updated: without seconds, in its own words where they aren't a date. */
export function formatQuoteUpdateTime(text: string): string {
  const date = displayInquiryUpdateDate(text);
  return date === '未知' ? text.replace(/\b(\d{1,2}:\d{2}):\d{2}\b/g, '$1') : date;
}

/** A source's own date and time; some name the time in both. */
export function joinQuoteTime(date: unknown, time: unknown): string {
  const day = typeof date === 'string' ? date.trim() : '';
  const clock = typeof time === 'string' ? time.trim() : '';
  return day.includes(clock) ? day : `${day} ${clock}`.trim();
}

/** When a quote was read or made, as the dates beside it are written; empty when nobody knows. */
export function momentText(instant: unknown): string {
  const time = displayInquiryUpdateDate(instant);
  return time === '未知' ? '' : time;
}

/** The source's own time; where it names none, when the server read it. */
export function crossQuoteTime(quote: PesoQuote | BankYuanQuote): string {
  const time = 'quote_time' in quote ? quote.quote_time : 'source_updated_at' in quote ? quote.source_updated_at : '';
  const official = joinQuoteTime(quote.quote_date, time);
  if (official) return formatQuoteUpdateTime(official);
  return momentText(quote.fetched_at) || '时间未知';
}
