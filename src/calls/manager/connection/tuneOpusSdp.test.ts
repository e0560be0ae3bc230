/*
 * Compares whole session descriptions before and after tuning, so a change to a line that should
 * stay as it is fails as well. The order of the parameters matters too: those already there keep
 * their place, and missing ones follow in the order of the tested code.
 */
import { describe, expect, it } from 'vitest';
import { tuneOpusSdp } from './tuneOpusSdp';

const sdp = (...lines: string[]) => ['v=0', 'm=audio 9 UDP/TLS/RTP/SAVPF 111 0', ...lines, 'a=mid:0', ''].join('\r\n');
const rest = 'cbr=0;usedtx=0;maxaveragebitrate=96000;maxplaybackrate=48000;sprop-maxcapturerate=48000';
/**
 * Here useinbandfec comes between cbr and usedtx, as no old line has given it an earlier place.
 * That is why cbr is cut out of the shared ending.
 */
const fresh = `minptime=10;ptime=20;stereo=0;sprop-stereo=0;cbr=0;useinbandfec=1;${rest.replace('cbr=0;', '')}`;

describe('tuning of the voice format', () => {
  it.each<[string, string[], string[]]>([
    [
      'keeps what is there in its place',
      ['a=rtpmap:111 opus/48000/2', 'a=fmtp:111 minptime=10;useinbandfec=1'],
      ['a=rtpmap:111 opus/48000/2', `a=fmtp:111 minptime=10;useinbandfec=1;ptime=20;stereo=0;sprop-stereo=0;${rest}`],
    ],
    [
      'changes values and keeps flags it does not know',
      ['a=rtpmap:111 opus/48000/2', 'a=fmtp:111 stereo=1; flag ;;minptime=3;useinbandfec=0'],
      [
        'a=rtpmap:111 opus/48000/2',
        `a=fmtp:111 stereo=0;flag;minptime=10;useinbandfec=1;ptime=20;sprop-stereo=0;${rest}`,
      ],
    ],
    [
      'adds a missing line right after the format',
      ['a=rtpmap:0 PCMU/8000', 'a=rtpmap:96 OPUS/48000/2', 'a=fmtp:0 x=1'],
      ['a=rtpmap:0 PCMU/8000', 'a=rtpmap:96 OPUS/48000/2', `a=fmtp:96 ${fresh}`, 'a=fmtp:0 x=1'],
    ],
    [
      'leaves other formats alone',
      ['a=rtpmap:111 opus/24000', 'a=fmtp:111 x'],
      ['a=rtpmap:111 opus/24000', 'a=fmtp:111 x'],
    ],
  ])('%s', (_, before, after) => {
    expect(tuneOpusSdp(sdp(...before), 96_000, false)).toBe(sdp(...after));
  });

  it('asks for silence to be left out where the preset says so', () => {
    // The semicolons on both sides make sure that these are whole parameters, next to each other.
    expect(tuneOpusSdp(sdp('a=rtpmap:111 opus/48000/2'), 36_000, true)).toMatch(/;usedtx=1;maxaveragebitrate=36000;/);
    // Without an Opus format there is nothing to tune, and the text comes back unchanged.
    expect(tuneOpusSdp('', 36_000, true)).toBe('');
  });
});
