/** Whether dark icons read better on this colour: by the relative luminance of WCAG 2. */
export function isLightHexColor(color: string): boolean {
  const digits = color.trim().replace(/^#/, '');
  const hex = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  if (!/^[\da-f]{6}$/i.test(hex)) return false;

  const linear = (start: number) => {
    const value = Number.parseInt(hex.slice(start, start + 2), 16) / 255;
    return value <= 0.03928 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4;
  };
  return 0.2126 * linear(0) + 0.7152 * linear(2) + 0.0722 * linear(4) > 0.55;
}
