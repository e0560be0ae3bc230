/*
 * Checks that a Russian voice whose name suits the gender is chosen, else the first Russian one,
 * else none.
 */
import { expect, it } from 'vitest';
import { chooseVoice } from './synthesiser';

it.each([
  ['male', ['Russian FEMALE', 'Russian Male'], 'Russian Male'],
  ['male', ['Irina', 'Мужской голос'], 'Мужской голос'],
  ['male', ['Irina', 'Milena'], 'Irina'],
  ['female', ['Pavel', 'Svetlana Online'], 'Svetlana Online'],
  ['female', [], undefined],
] as const)('a %s voice among %j', (gender, names, chosen) => {
  // The English name fits both genders, so only its language keeps it out.
  const voices = [{ name: 'Male or female', lang: 'en-US' }, ...names.map((name) => ({ name, lang: 'RU_ru' }))];
  expect(chooseVoice(voices, gender)?.name).toBe(chosen);
});
