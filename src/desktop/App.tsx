import { LoginView } from '../auth/LoginView';
import { useAppTheme } from '../settings/themes/useAppTheme';
import { lazyComponent } from '../widgets/kit/lazyComponent';
import { Toast, wideToast } from '../widgets/notices/Toast';
import { SignInGate } from '../widgets/session/SignInGate';

export const wideMessenger = lazyComponent(async () => (await import('./Messenger')).Messenger);

/** The wide layout. */
export function App() {
  useAppTheme(); // follows a theme that is chosen in another tab

  return (
    <>
      <SignInGate messenger={wideMessenger} form={<LoginView />} />
      <Toast policy={wideToast} />
    </>
  );
}
