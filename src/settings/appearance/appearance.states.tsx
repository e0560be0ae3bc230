import { useState } from 'react';
import { showStates } from '../../widgets/gallery/states';
import { Toast } from '../../widgets/kit/Toast';
import { ThemeAppearancePanel } from './ThemeAppearancePanel';

function Panel({ compact }: { compact: boolean }) {
  const [notice, setNotice] = useState<string | null>(null);
  return (
    <>
      <ThemeAppearancePanel compact={compact} onToast={setNotice} />
      <Toast text={notice} onDone={() => setNotice(null)} />
    </>
  );
}

export default showStates('Оформление', {
  'На телефоне': () => <Panel compact />,
  'На компьютере': () => <Panel compact={false} />,
});
