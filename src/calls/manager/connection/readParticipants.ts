/*
 * Turns untyped data into participants, field by field, so one bad value spoils only its own field
 * and not the list.
 */
import type { VoiceParticipant } from '../../../../protocol/calls';
import { readList, readName, readRecord, readText } from '../../../../protocol/untrusted';

/** Those without a connection to call them by are left out. */
export function readParticipants(list: unknown): VoiceParticipant[] {
  return readList(list).flatMap((entry) => {
    // An entry that gives no record is read as an empty one. It then has no socketId and drops out
    // at the end, without an error for the others.
    const record = readRecord(entry) ?? {};
    const text = (name: string) => readText(record[name]);
    // Only a real true counts: 1, "true" and a missing field all read as false.
    const flag = (name: string) => record[name] === true;
    const participant: VoiceParticipant = {
      socketId: text('socketId'),
      userId: text('userId'),
      username: readName(record.username),
      displayName: readName(record.displayName),
      avatarUrl: text('avatarUrl'),
      avatarOriginalUrl: text('avatarOriginalUrl'),
      frameId: text('frameId'),
      muted: flag('muted'),
      deafened: flag('deafened'),
      noiseSuppression: flag('noiseSuppression'),
      speaking: flag('speaking'),
      video: flag('video'),
      screenSharing: flag('screenSharing'),
      cameraStreamId: text('cameraStreamId'),
      screenStreamId: text('screenStreamId'),
      isBot: flag('isBot') || text('socketId').startsWith('bot:'),
      botStatus: text('botStatus'),
    };
    // An empty array adds nothing to the flattened list.
    return participant.socketId ? [participant] : [];
  });
}
