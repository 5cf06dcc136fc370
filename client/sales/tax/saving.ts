/*
 * Checks the amounts in the tax form, sends them to the server with PUT and has the month read
 * again. The reader gives either a request or a sentence for the user, and the saver tells the two
 * apart by type, so nothing is sent while a complaint stands. While the request runs, the save
 * button shows its progress text; it gets its own word back whether the save succeeds or fails.
 */
import { salesPaths, type TaxInboundRequest } from '../../../contract/sales';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { setWorking } from '../../ui/working-button';
import { taxInputAmount } from './amount-inputs';
import { legacyBankTotal, taxBankAmounts } from './bank-deposits';
import { loadTaxInvoices } from './loading';
import { chosenTaxMonth } from './month';
import { showsTaxMonth } from './showing';
import { forgetTyped } from './typing';

/** What the form says, or what is wrong with it. */
function readTaxInbound(): TaxInboundRequest | string {
  const month = chosenTaxMonth();
  // Without this, amounts drawn for one month could be saved under another that has been picked
  // but not yet read.
  if (!showsTaxMonth(month)) return `表格里还不是 ${month} 的数据，请先点“查询”，再填写保存。`;
  const inbound_total = taxInputAmount($('#arcaInboundTotal'));
  const inbound_tax = taxInputAmount($('#arcaInboundTax'));
  const legacy = legacyBankTotal();
  const bank = taxBankAmounts();
  // A legacy total wins over the sum of the parts, even when it is 0, because ?? passes over null
  // alone.
  const bank_deposit_total = legacy ?? bank.total;
  if (inbound_total === null || inbound_tax === null || bank_deposit_total === null)
    return '请填写正确的金额，只能有数字、点和逗号。';
  if (inbound_tax > inbound_total) return '缴税金额不能大于合计金额，请核对。';
  const known = { month, inbound_total, inbound_tax, bank_deposit_total };
  const { mercado_pago, cuenta_dni, other_platform } = bank.parts;
  // The three parts go along together or not at all: beside a legacy total, or with one part
  // unreadable, the total is sent alone.
  if (legacy !== null || mercado_pago === null || cuenta_dni === null || other_platform === null) return known;
  return { ...known, mercado_pago, cuenta_dni, other_platform };
}

export async function saveTaxInvoiceInbound(): Promise<void> {
  const inbound = readTaxInbound();
  if (typeof inbound === 'string') return services.notice(inbound, true);
  // Cleared before the request leaves, so amounts typed while it runs are marked anew and can
  // outlast the reading that follows.
  forgetTyped();
  const button = $<HTMLButtonElement>('#saveArcaInbound');
  const word = button?.textContent ?? '';
  setWorking(button, true);
  if (button) button.textContent = '正在保存…';
  try {
    await services.api(salesPaths.saveTaxInput, { method: 'PUT', json: inbound });
    services.notice(`${inbound.month} 的数据已保存`);
    // What was asked for before may still say what was saved before.
    window.VarnoReportQuery?.cancel('tax');
    await loadTaxInvoices({ keepsTyped: true });
  } catch (error) {
    showFailure(error);
  } finally {
    setWorking(button, false);
    if (button) button.textContent = word;
  }
}
