const SAMPLE_RATE = 8000;

/** A sound file for developers' pages and tests: somebody hums words and pauses between them. */
export function sampleVoice(seconds: number, pitch = 180): Blob {
  const samples = Int16Array.from({ length: seconds * SAMPLE_RATE }, (_, index) => {
    const time = index / SAMPLE_RATE;
    const words = Math.max(0, Math.sin(time * 7) + 0.6 * Math.sin(time * 2.3));
    return 5000 * words * Math.sin(2 * Math.PI * pitch * time);
  });
  const header = new DataView(new ArrayBuffer(44));
  const text = (at: number, characters: string) =>
    [...characters].forEach((character, index) => void header.setUint8(at + index, character.charCodeAt(0)));
  text(0, 'RIFF');
  header.setUint32(4, 36 + samples.byteLength, true);
  text(8, 'WAVEfmt ');
  header.setUint32(16, 16, true);
  header.setUint16(20, 1, true); // PCM
  header.setUint16(22, 1, true); // channels
  header.setUint32(24, SAMPLE_RATE, true);
  header.setUint32(28, SAMPLE_RATE * 2, true);
  header.setUint16(32, 2, true);
  header.setUint16(34, 16, true);
  text(36, 'data');
  header.setUint32(40, samples.byteLength, true);
  return new Blob([header, samples], { type: 'audio/wav' });
}
