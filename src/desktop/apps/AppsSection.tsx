/*
 * Lists the mini apps and opens the chosen one through the frame.
 */
import { AppRows } from '../../apps/AppRows';
import { ListHead } from '../../widgets/kit/ListHead';
import { useFrame, useNavigation } from '../frame';

export function AppsSection() {
  const { go } = useFrame();
  // While a room is open, no app is marked as current.
  const current = useNavigation(({ miniApp, openRoomId }) => (openRoomId ? null : miniApp));

  return (
    <>
      <ListHead>Мини-приложения</ListHead>
      <AppRows current={current} onOpen={(app) => go({ kind: 'openMiniApp', app })} />
    </>
  );
}
