/** A field's place on the screen. */
export interface Placed {
  top: number;
  left: number;
}

const sameRowPx = 8;

/** Row by row, and in each row from left to right. Fields of a row needn't stand at exactly the same height. */
export function inReadingOrder<Field extends Placed>(fields: readonly Field[]): Field[] {
  const rows: Field[][] = [];
  for (const field of fields.toSorted((one, other) => one.top - other.top)) {
    const row = rows.at(-1);
    if (row?.[0] && field.top - row[0].top <= sameRowPx) row.push(field);
    else rows.push([field]);
  }
  return rows.flatMap((row) => row.sort((one, other) => one.left - other.left));
}
