/** Where a mouth resonates for a few vowels, in hertz. */
const VOWELS = [
  [730, 1090, 2440, 3500],
  [270, 2290, 3010, 3500],
  [570, 840, 2410, 3500],
  [530, 1840, 2480, 3500],
  [300, 870, 2240, 3500],
];

const SYLLABLE_SECONDS = 0.19;
const SYLLABLES = 7;
/** The part of a syllable before its vowel. */
const CONSONANT = 0.25;

export const PHRASE_SECONDS = SYLLABLES * SYLLABLE_SECONDS;
/** Follows each phrase. */
export const PAUSE_SECONDS = 1.5;

/** Phrases and pauses that noise suppression takes for a person: plain tones and the fake microphone's beep it silences. */
export function createTestVoice(seconds: number, rate = 48_000): Float32Array<ArrayBuffer> {
  const voice = new Float32Array(Math.round(seconds * rate));
  const random = createRandom(1);
  const mouth = createMouth(rate);
  let turn = 0;
  let airBefore = 0;

  for (let i = 0; i < voice.length; i++) {
    const phrase = Math.floor(i / rate / (PHRASE_SECONDS + PAUSE_SECONDS));
    const time = (i / rate) % (PHRASE_SECONDS + PAUSE_SECONDS);
    const syllable = Math.floor(time / SYLLABLE_SECONDS);
    // What repeats itself sounds like a machine.
    const chance = Math.sin(12.9 * syllable + 78.2 * phrase + 1);
    const part = (time % SYLLABLE_SECONDS) / SYLLABLE_SECONDS;
    const isSpeaking = syllable < SYLLABLES;
    const air = random();

    // The vocal folds open slowly and close at once; the pitch sinks towards the end of a phrase.
    turn = (turn + (140 - 6 * syllable + 18 * chance + 15 * Math.sin(Math.PI * part)) / rate) % 1;
    const folds = turn < 0.6 ? turn * Math.sin((Math.PI * turn) / 0.6) ** 2 : 0;
    const isVowel = isSpeaking && part > CONSONANT;
    const loudness = isVowel ? Math.sin((Math.PI * (part - CONSONANT)) / (1 - CONSONANT)) ** 0.5 : 0;
    const vowel = mouth((folds + 0.02 * air) * loudness, VOWELS[(3 * phrase + syllable) % VOWELS.length] ?? []);

    // Some consonants burst, others swell.
    const swelling = part / CONSONANT;
    const consonant = isSpeaking && !isVowel ? (air - airBefore) * (syllable % 2 ? 1 - swelling : swelling) : 0;
    airBefore = air;
    voice[i] = 24 * vowel + 0.15 * consonant;
  }
  return voice;
}

/** The same numbers each time, from -1 to 1. */
export function createRandom(seed: number): () => number {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 31 - 1;
  };
}

/** Resonances in a row that glide from vowel to vowel, and lips that let high sounds out more easily. */
function createMouth(rate: number) {
  const resonances = [0, 1, 2, 3].map((place) => ({ place, frequency: 1000, last: 0, before: 0 }));
  let soundBefore = 0;

  return (source: number, vowel: number[]): number => {
    let sound = source;
    for (const resonance of resonances) {
      resonance.frequency += ((vowel[resonance.place] ?? 0) - resonance.frequency) * 0.001;
      const keep = Math.exp((-Math.PI * (70 + 40 * resonance.place)) / rate);
      const swing = 2 * keep * Math.cos((2 * Math.PI * resonance.frequency) / rate);
      sound = (1 - swing + keep * keep) * sound + swing * resonance.last - keep * keep * resonance.before;
      resonance.before = resonance.last;
      resonance.last = sound;
    }
    const change = sound - soundBefore;
    soundBefore = sound;
    return change;
  };
}
