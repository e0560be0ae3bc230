/** By the end of a name: what takes its place in the other cases, and when somebody is called. */
const CASE_ENDINGS: [ending: string, others: string[]][] = [
  ['', ['', 'а', 'у', 'ом', 'ем', 'е']], // Макс
  ['а', ['', 'ы', 'и', 'е', 'у', 'ой', 'ою', 'ей', 'ею']], // Вера, Маша; «Вер, ты тут?»
  ['я', ['ь', 'й', 'и', 'е', 'ю', 'ей', 'ею']], // Соня, Зоя; «Сонь, ты тут?»
  ['й', ['я', 'ю', 'ем', 'е', 'и']], // Андрей, Дмитрий
  ['ь', ['я', 'ю', 'ем', 'е', 'и', 'ью']], // Игорь, Любовь
  ['ок', ['ка', 'ку', 'ком', 'ке']], // Колобок
  ['ек', ['ька', 'ьку', 'ьком', 'ьке']], // Огонёк
  ['ел', ['ла', 'лу', 'лом', 'ле']], // Павел
];

/** Whether the text holds the name, in any case. */
export function mentions(text: string, name: string): boolean {
  const words = fold(name).split(' ').map(anyCase).join(' ');
  return new RegExp(`(?<![\\p{L}\\p{N}])${words}(?![\\p{L}\\p{N}])`, 'u').test(fold(text));
}

function anyCase(word: string): string {
  const forms = CASE_ENDINGS.filter(([ending]) => word.endsWith(ending)).flatMap(([ending, others]) =>
    others.map((other) => word.slice(0, word.length - ending.length) + other),
  );
  return `(?:${forms.map((form) => form.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&')).join('|')})`;
}

const fold = (text: string) => text.toLowerCase().replaceAll('ё', 'е').replace(/\s+/g, ' ').trim();
