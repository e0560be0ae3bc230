import { Screen } from '../Screen';
import { DevUsers } from './DevUsers';

/** What developers administer. */
export function DevTab() {
  return (
    <Screen title="DEV Панель" keepsPlaceOf="dev">
      <DevUsers />
    </Screen>
  );
}
