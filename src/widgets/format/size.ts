const UNITS = ['Б', 'КБ', 'МБ', 'ГБ'];

/** "1.3 КБ". The unit is chosen before rounding, so one byte less than a mebibyte reads "1024 КБ". */
export function formatSize(bytes: number | null | undefined): string {
  return formatBytes(bytes, UNITS, 1);
}

/** The wide layout's form, with two decimals: "1.27 КБ". */
export function formatFileSize(bytes: number | null | undefined): string {
  return formatBytes(bytes, [...UNITS, 'ТБ'], 2);
}

function formatBytes(bytes: number | null | undefined, units: readonly string[], decimals: number): string {
  let value = bytes && bytes > 0 ? bytes : 0;
  let unit = 0;
  while (value >= 1024 && unit < units.length - 1) {
    value /= 1024;
    unit += 1;
  }
  return `${Number(value.toFixed(decimals))} ${units[unit]}`;
}
