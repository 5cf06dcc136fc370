/*
 * Turns the tax controls into a pricing and saves it for the selected price list. The reloads wait
 * for the PUT, so that they read what was saved. Refused input is thrown and shown just like a
 * failed request, and the button is released either way.
 */
import type { PdfCatalog, PdfPricing } from '../../../contract/price-lists';
import { $ } from '../../core/dom';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { reloadAfter } from '../reload-after';
import { listPath } from './addresses';
import { isSelectedShown } from './selected';

/** What the controls say; null while nobody knows whether the prices have their taxes. */
function chosenPricing(): PdfPricing | null {
  const mode = $<HTMLSelectElement>('#pdfTaxMode')?.value;
  if (mode === 'included') return { tax_mode: mode, tax_rate: 0 };
  if (mode !== 'excluded') return null;
  const rate = $<HTMLInputElement>('#pdfTaxRate');
  // Emptiness is tested apart, as an empty field can be valid; text that is no number also reads
  // as empty.
  if (!rate?.value || !rate.checkValidity()) throw new Error('税率要在 0 到 1000 之间，最多两位小数。');
  // The field holds percent, the list a fraction: 12.5 becomes 0.125. Rounding to six decimals
  // drops the noise of the division.
  return { tax_mode: mode, tax_rate: Number((rate.valueAsNumber / 100).toFixed(6)) };
}

/** From then on the list's prices are compared with the shop's. */
export async function savePricing(): Promise<void> {
  const { selectedPdf: id } = state;
  if (!id) return services.notice('请先导入或选择一份价格表', true);
  // Until the selected list is on the page, the controls don't speak for it.
  if (!isSelectedShown()) return;
  const button = $<HTMLButtonElement>('#pdfSavePricing');
  setWorking(button, true);
  try {
    const pricing = chosenPricing();
    if (!pricing) throw new Error('请先选择目录价是否含税');
    await services.api<PdfCatalog>(`${listPath(id)}/pricing`, { method: 'PUT', json: pricing });
    await reloadAfter('价格口径已确认', () =>
      Promise.all([services.loadSelectedPdf(), services.loadDashboard(), services.loadResultRuns()]),
    );
  } catch (error) {
    showFailure(error);
  } finally {
    setWorking(button, false);
  }
}
