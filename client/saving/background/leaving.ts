import { holdCurrent } from '../../core/current';
import { editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { holdsFailedSave, savesUnderWay, unsavedProducts } from './save';
import { discardQuestion, leavingQuestion, type UnsavedWork } from './texts';

/** What isn't saved goes with the editor or with the page: whoever leaves is asked first. */

/** A failed save goes back among the unsaved products by itself. */
const wouldLoseInput = (): boolean => isEditorOpen() && !holdsFailedSave() && services.hasTypedProductInput();

async function leavePosProductEditor(): Promise<boolean> {
  if (wouldLoseInput()) {
    const isSameProduct = holdCurrent(() => state.posProductLoadToken);
    const form = editorForm();
    const whatFollows = form?.dataset.correctedSave ? '，上次保存的仍在手机上' : '';
    const isGivenUp = await services.showVarnoConfirm(discardQuestion(modeOf(form), whatFollows));
    if (!isGivenUp || !isSameProduct()) return false;
  }
  services.closePosProductEditor();
  return true;
}

function unsavedWork(): UnsavedWork {
  return { running: savesUnderWay(), unsaved: unsavedProducts() + Number(wouldLoseInput()) };
}

const isNothing = ({ running, unsaved }: UnsavedWork): boolean => running + unsaved === 0;

/** The user has agreed to lose it. That counts until he goes on working here. */
let isGivenUp = false;

async function mayLeavePage(): Promise<boolean> {
  const work = unsavedWork();
  if (isNothing(work)) return true;
  isGivenUp = await services.showVarnoConfirm(leavingQuestion(work));
  return isGivenUp;
}

export function startLeaving(): void {
  provide({ leavePosProductEditor, mayLeavePage });
  for (const type of ['pointerdown', 'keydown']) {
    document.addEventListener(
      type,
      () => {
        isGivenUp = false;
      },
      true,
    );
  }
  window.addEventListener('beforeunload', (event) => {
    if (!isGivenUp && !isNothing(unsavedWork())) event.preventDefault();
  });
}
