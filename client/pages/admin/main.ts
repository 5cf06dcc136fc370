import { startDatePicker } from '../../ui/date-picker';
import { startTextEditMenu } from '../../ui/text-edit-menu';
import { startAccessPage } from './access-page';

startAccessPage();
startDatePicker();
startTextEditMenu();
