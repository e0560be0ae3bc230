/*
 * Turns a person's wishes into commands for the party's server and handles the replies. Every
 * command here goes through sendCommand, which needs a party and a connection. Nothing changes the
 * party locally: a reply can only set or clear the notice.
 */
import { readText } from '../../../protocol/untrusted';
import type { PartyRights } from './partyClient';
import type { PartyContext, PartyEventFields, PartyEventName } from './partyContext';
import { type PartyNotice, selectOwnMember } from './partyState';

/** The refusals on the status line, which never times out. Each stays until the same command succeeds. */
const refusals = new WeakMap<PartyNotice, PartyEventName>();

/** Sends what a person asked for, and shows a refusal. Silence changes nothing: the next state tells what holds. */
export function sendCommand<Name extends PartyEventName>(
  { session, store, channel, showError }: PartyContext,
  name: Name,
  fields: PartyEventFields<Name>,
): void {
  if (!store.getState().party) return;
  if (!channel.isConnected()) {
    showError(session.getPolicy().texts.notConnected);
    return;
  }
  // Only a refusal with a text is shown. A reply of `ok: false` without one leaves the notice
  // alone.
  channel.emit(name, fields, ({ ok, error }) => {
    const refusal = ok === false && readText(error);
    if (refusal) showError(refusal);
    // Read after showError, so that after a refusal this is the notice just shown, not the one
    // before it.
    const { notice } = store.getState();
    // The notice object itself is the key. Once another notice takes its place, a later success of
    // the same command no longer clears anything.
    if (notice && refusal) refusals.set(notice, name);
    else if (notice && ok && refusals.get(notice) === name) store.setState({ notice: null });
  });
}

export function togglePauseRequest(context: PartyContext): void {
  // The new value comes from the last state received, so two quick presses before the next state
  // send the same wish.
  sendCommand(context, 'wp:pause-request:toggle', { isOn: !selectOwnMember(context.store.getState())?.pauseRequested });
}

export function createRights(context: PartyContext): PartyRights {
  return {
    toggleControlMode() {
      // Without a known mode this is false, and the command asks for "host_only".
      const isRestricted = context.store.getState().party?.controlMode === 'host_only';
      sendCommand(context, 'wp:mode:set', { controlMode: isRestricted ? 'all' : 'host_only' });
    },
    transferHost: (targetUserId) => sendCommand(context, 'wp:transfer-host', { targetUserId }),
    togglePauseRequest: () => togglePauseRequest(context),
    fulfillPauseRequest: (targetUserId) => sendCommand(context, 'wp:pause-request:fulfill', { targetUserId }),
    dismissPauseRequest: (targetUserId) =>
      sendCommand(context, 'wp:pause-request:fulfill', { targetUserId, dismissOnly: true }),
  };
}
