/*
 * Starts the integrated header as soon as the script runs.
 */
import { startIntegratedHeader } from '../../ui/frame/integrated-header';

startIntegratedHeader();
