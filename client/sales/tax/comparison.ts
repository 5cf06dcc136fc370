import type { TaxComparison, TaxInput, TaxInvoiceMonth, TaxOutput } from '../../../contract/sales';

/**
 * A month of what the shop's computer knows, what was sold, and what the server does, what was entered. The server puts them
 * together in the same way for those who reach it alone.
 */
export function combineTaxInvoiceParts(output: TaxOutput, input: TaxInput): TaxInvoiceMonth {
  return { ...input, ...output, comparison: compareTaxes(output, input) };
}

/** Unrounded: only what is shown is rounded. */
function compareTaxes({ outbound }: TaxOutput, { inbound }: TaxInput): TaxComparison {
  const { tax_amount: output_tax, invoice_total: output_invoice_total } = outbound;
  const { inbound_tax: input_tax = 0, bank_deposit_total = 0 } = inbound ?? {};
  return {
    output_tax,
    input_tax,
    tax_difference: output_tax - input_tax,
    tax_difference_percent: percentAbove(output_tax, input_tax),
    output_invoice_total,
    bank_deposit_total,
    bank_deposit_percent: percentAbove(output_invoice_total, bank_deposit_total),
  };
}

const percentAbove = (value: number, base: number): number | null => (base > 0 ? (value / base - 1) * 100 : null);
