/** What would not do in a file's name anywhere. */
const UNFIT = /[\\/:*?"<>|\s]+/g;

/** Without a room's name only the time tells recordings apart. */
export function nameRecording(type: string, now: number, roomName?: string): string {
  const room = roomName === undefined ? '' : `${(roomName || 'call').replace(UNFIT, '_')}-`;
  return `qel-call-${room}${now}.${extensionOf(type)}`;
}

function extensionOf(type: string): string {
  if (type.includes('ogg')) return 'ogg';
  return type.includes('mp4') ? 'm4a' : 'webm';
}
