/*
 * Starts the credential validity picker as soon as the script runs.
 */
import { startCredentialValidityPicker } from '../../calendar/pickers/credential-validity';

startCredentialValidityPicker();
