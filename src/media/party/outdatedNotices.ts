import { NO_CONTROL } from '../../../protocol/media/party';
import { compact, wide } from '../../core/session/layoutPolicy';
import type { PartyContext } from './partyContext';
import { selectCanControl } from './partyState';

/** The party outlives a change of layout, and each has its own words. */
const NOT_CONNECTED = [compact, wide].map(({ texts }) => texts.notConnected);

/** The status line never times out, so what it says must go when it is no longer true. */
export function clearOutdatedNotices({ session, store }: PartyContext): void {
  const clear = (texts: string[]) => {
    if (texts.includes(store.getState().notice?.text ?? '')) store.setState({ notice: null });
  };
  const clearNotConnected = () => clear(NOT_CONNECTED);

  store.subscribe((now, before) => {
    if (selectCanControl(now) && !selectCanControl(before)) clear([NO_CONTROL]);
    // What was refused in a party means nothing in the lobby. The reason why the party ended comes with its end.
    if (before.party && !now.party && now.notice === before.notice) store.setState({ notice: null });
  });
  session.registerAbility({
    onChannel(channel) {
      channel.on('connect', clearNotConnected);
      return () => channel.off('connect', clearNotConnected);
    },
  });
}
