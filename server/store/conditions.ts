/** The conditions of a query with their values, joined by AND. */
export class Conditions {
  private readonly conditions: string[] = [];
  readonly values: (string | number)[] = [];

  where(condition: string, ...values: (string | number)[]): this {
    this.conditions.push(condition);
    this.values.push(...values);
    return this;
  }

  get sql(): string {
    return this.conditions.length === 0 ? '' : `WHERE ${this.conditions.map((part) => `(${part})`).join(' AND ')}`;
  }
}
