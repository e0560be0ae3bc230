/*
 * Two gallery states of the appearance panel, for phone and computer, each with a toast, since the
 * panel reports its changes through notices.
 */
import { showStates } from '../../widgets/gallery/states';
import { compactToast, Toast, wideToast } from '../../widgets/notices/Toast';
import { ThemeAppearancePanel } from './ThemeAppearancePanel';

function Panel({ compact }: { compact: boolean }) {
  return (
    <>
      <ThemeAppearancePanel compact={compact} />
      <Toast policy={compact ? compactToast : wideToast} />
    </>
  );
}

export default showStates('Оформление', {
  'На телефоне': () => <Panel compact />,
  'На компьютере': () => <Panel compact={false} />,
});
