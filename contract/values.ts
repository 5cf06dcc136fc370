/** Identifiers are texts, whatever stands in the database. */
export type Id = string;
/** "2026-09-07" in Buenos Aires time. */
export type Day = string;
/** "2026-09" in Buenos Aires time. */
export type Month = string;
/** "2026-09-07T18:30" in Buenos Aires time, without a zone. */
export type Minute = string;
/** ISO 8601 with a zone; UTC unless said. */
export type Instant = string;
/** Whole centavos. */
export type Cents = number;
/** "12.50": a point, no grouping. */
export type Decimal = string;
/** 21 is 21 %. */
export type Percent = number;
/** 64 lowercase hexadecimal digits. */
export type Hash = string;
export type Uuid = string;

/** The body of every refused request. `message` is Chinese and shown as it is. */
export interface ErrorReply {
  detail: string | { message: string; code?: string; operation_id?: Id };
  code?: string;
  /** The refused input. */
  field?: string;
  conflict?: unknown;
}

/** A refusal that pages act on. Older hosts don't send its code: theirs has one of these texts in its message. */
export interface KnownRefusal {
  readonly code: string;
  readonly texts: readonly string[];
}
