/** The forms of a Russian noun after 1, 2 and 5: ["минуту", "минуты", "минут"]. */
export type NounForms = readonly [one: string, few: string, many: string];

export function pluralForm(count: number, [one, few, many]: NounForms): string {
  const lastTwo = count % 100;
  if (lastTwo >= 11 && lastTwo <= 14) return many;
  const last = count % 10;
  if (last === 1) return one;
  return last >= 2 && last <= 4 ? few : many;
}
