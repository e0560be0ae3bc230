/*
 * Shows the update prompt in the gallery under the situations whose names match the pattern.
 */
import { showStates } from '../../../widgets/gallery/states';
import { AppUpdatePromptModal } from './AppUpdatePromptModal';
import { inSituations } from './testing/situations';

export default showStates(
  'Обновление: предложение',
  inSituations(/^Браузер: обновление|^ПК|^Android: (?!проверка)/, () => <AppUpdatePromptModal />),
);
