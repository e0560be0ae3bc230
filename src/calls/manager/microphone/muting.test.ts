/*
 * Runs sequences of muting transitions from one speaking state and compares the marks left at the
 * end with those expected. Each step returns a new state, so all rows can share the same start.
 */
import { expect, it } from 'vitest';
import { gainMicrophone, loseMicrophone, type Muting, setDeafened, setMuted } from './muting';

const speaking: Muting = { muted: false, deafened: false, isListenOnly: false, isMutedByDeafening: false };
const mute = (state: Muting) => setMuted(state, true);
const unmute = (state: Muting) => setMuted(state, false);
const deafen = (state: Muting) => setDeafened(state, true);
const undeafen = (state: Muting) => setDeafened(state, false);

// In the row about muting meanwhile, deafening sets isMutedByDeafening, the explicit mute clears
// it, and so undeafening leaves the person muted.
it.each<[string, ((state: Muting) => Muting)[], string]>([
  ['deafening mutes', [deafen], 'muted deafened'],
  ['its end brings the voice back', [deafen, undeafen], ''],
  ['deafening twice changes nothing', [deafen, deafen, undeafen], ''],
  ['but not for who was muted before', [mute, deafen, undeafen], 'muted'],
  ['nor for who muted meanwhile', [deafen, mute, undeafen], 'muted'],
  ['whoever speaks hears again', [deafen, unmute], ''],
  ['without a microphone nobody speaks', [loseMicrophone, unmute], 'muted listening'],
  ['also not after deafening', [deafen, loseMicrophone, undeafen], 'muted listening'],
  ['a new microphone is on', [loseMicrophone, gainMicrophone], ''],
  ['unless one hears nothing', [loseMicrophone, deafen, gainMicrophone], 'muted deafened'],
  ['then it waits for that', [loseMicrophone, deafen, gainMicrophone, undeafen], ''],
])('%s', (_, steps, expected) => {
  const { muted, deafened, isListenOnly } = steps.reduce((state, step) => step(state), speaking);
  // isMutedByDeafening has no mark here; it shows only through what a later undeafening does.
  const marks = [muted && 'muted', deafened && 'deafened', isListenOnly && 'listening'];
  expect(marks.filter(Boolean).join(' ')).toBe(expected);
});
