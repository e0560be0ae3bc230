const UNITS = ['Б', 'КБ', 'МБ', 'ГБ'];

/** "1.3 КБ". The unit is chosen before rounding, so one byte less than a mebibyte reads "1024 КБ". */
export function formatSize(bytes: number | null | undefined): string {
  let value = bytes && bytes > 0 ? bytes : 0;
  let unit = 0;
  while (value >= 1024 && unit < UNITS.length - 1) {
    value /= 1024;
    unit += 1;
  }
  return `${value.toFixed(1).replace('.0', '')} ${UNITS[unit]}`;
}
