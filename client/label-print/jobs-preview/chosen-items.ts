import { mostPrintedProducts, type PrintItem } from '../../../contract/label-print';
import { errorStatus } from '../../core/requests/error';
import { services } from '../../core/services';
import { resolveSelectedLabelItems } from '../picker/selected-items';
import { isSelected, selectedCount } from '../workbench-state/selection';
import { copiesForAll, wrongCopies } from './copies';

export const tooManyProducts = `一次最多打印 ${mostPrintedProducts} 件商品，请减少勾选的商品。`;
const nothingChosen = '请先勾选需要打印的商品。';

/** Fails with a message for the user, before anything is asked of the server. */
export function requirePrintableChoice(): void {
  if (selectedCount() > mostPrintedProducts) throw new Error(tooManyProducts);
  if (copiesForAll() === null) throw new Error(wrongCopies);
}

/** What is chosen, as the shop sells it by now. */
export async function chosenItems(copiesOf: (barcode: string) => number | null): Promise<PrintItem[]> {
  const { items } = await resolveSelectedLabelItems().catch((error: unknown) => {
    // A product that was deleted leaves the list, and with it the choice.
    if (errorStatus(error) === 409) services.showWaitingLabels();
    throw error;
  });
  const chosen = items
    // Asked for all products, the server also answers with those that were taken out again.
    .filter(({ barcode }) => isSelected(barcode))
    .map(({ barcode, gid, expected_version }) => {
      const copies = copiesOf(barcode);
      if (copies === null) throw new Error(wrongCopies);
      return { barcode, gid, expected_version, copies };
    });
  if (chosen.length === 0) throw new Error(nothingChosen);
  return chosen;
}
