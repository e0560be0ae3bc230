/**
 * Tells the other side how to encode the voices it sends here. Every line but the one of the Opus format stays as it
 * was.
 */
export function tuneOpusSdp(sdp: string, bitrate: number, dtx: boolean): string {
  const payloadType = sdp?.match(/^a=rtpmap:(\d+) opus\/48000\b/im)?.[1];
  if (!payloadType) return sdp;

  const wanted = {
    minptime: '10',
    ptime: '20',
    stereo: '0',
    'sprop-stereo': '0',
    cbr: '0',
    useinbandfec: '1',
    usedtx: dtx ? '1' : '0',
    maxaveragebitrate: String(bitrate),
    maxplaybackrate: '48000',
    'sprop-maxcapturerate': '48000',
  };
  const format = new RegExp(`^(a=fmtp:${payloadType} )(.*)$`, 'im');
  if (format.test(sdp)) {
    return sdp.replace(format, (_, start, old) => start + writeParameters({ ...readParameters(old), ...wanted }));
  }
  const rtpmap = new RegExp(`^a=rtpmap:${payloadType} .*$`, 'im');
  return sdp.replace(rtpmap, (line) => `${line}\r\na=fmtp:${payloadType} ${writeParameters(wanted)}`);
}

/** Flags without a value read as "". */
function readParameters(line: string): Record<string, string> {
  const entries = line
    .split(';')
    .map((piece) => piece.trim())
    .filter(Boolean)
    .map((piece) => {
      const equals = piece.indexOf('=');
      return equals > 0 ? [piece.slice(0, equals).trim(), piece.slice(equals + 1).trim()] : [piece, ''];
    });
  return Object.fromEntries(entries);
}

function writeParameters(parameters: Record<string, string>): string {
  return Object.entries(parameters)
    .map(([name, value]) => (value ? `${name}=${value}` : name))
    .join(';');
}
