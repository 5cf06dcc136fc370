/*
 * Starts the shared controls at once but leaves startHostPage to whenParsed, because it looks up
 * elements by id and throws when one is missing.
 */
import { whenParsed } from '../../core/dom';
import { startDatePicker } from '../../ui/dates/picker';
import { startUpdateTime } from '../../ui/dates/update-time';
import { startDialog } from '../../ui/dialogs/dialog';
import { startExpandChevrons } from '../../ui/expansion/chevrons';
import { startTextEditMenu } from '../../ui/text-fields/text-edit-menu';
import { startHostPage } from './host-page';

startDialog();
startDatePicker();
startTextEditMenu();
startExpandChevrons();
startUpdateTime();
whenParsed(() => void startHostPage());
