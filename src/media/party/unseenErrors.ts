import { showNotice } from '../../widgets/notices/notices';
import type { PartyContext } from './partyContext';
import { partyScreen } from './stage/partyScreen';

/** The status line is part of the party's screen: whoever is in a chat meanwhile gets a passing notice too. */
export function announceUnseenErrors({ store }: PartyContext): void {
  store.subscribe(({ notice }, before) => {
    if (notice === before.notice || notice?.kind !== 'err' || partyScreen.getState().isShown) return;
    showNotice(notice.text, 'error');
  });
}
