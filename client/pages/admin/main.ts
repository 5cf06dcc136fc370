/*
 * Starts the access page, the date picker and the text menu on load.
 */
import { startDatePicker } from '../../ui/dates/picker';
import { startTextEditMenu } from '../../ui/text-fields/text-edit-menu';
import { startAccessPage } from './access-page';

startAccessPage();
startDatePicker();
startTextEditMenu();
