/**
 * Whether a stranger's drawing may be shown without a tap. A kilobyte of SVG can unfold to a million shapes, in more
 * ways than a list of evils would ever name, so this is a list of what plain pictures consist of. What isn't on it,
 * or is written in an unusual way, makes the drawing a file to tap.
 */
export function isPlainSvg(text: string): boolean {
  const parts = new RegExp(PART, 'y');
  parts.lastIndex = HEAD.exec(text)?.[0].length ?? 0;
  const open: string[] = [];
  let [elements, groups, words] = [0, 0, 0];
  let [references, longestShared, sharedSince] = [0, 0, 0];

  while (parts.lastIndex < text.length) {
    const part = parts.exec(text);
    if (!part) return false;
    const [, closed, name, attributes = '', isEmpty, content = ''] = part;
    if (closed) {
      if (open.pop() !== closed) return false;
      if (SHARED.includes(closed)) longestShared = Math.max(longestShared, parts.lastIndex - sharedSince);
    } else if (name) {
      const isRoot = elements === 0;
      if (isRoot !== (name === 'svg') || !isPlainName(name)) return false;
      if (SHARED.includes(name)) {
        // One within another would be drawn once for each use of each.
        if (open.some((outer) => SHARED.includes(outer))) return false;
        sharedSince = part.index;
      }
      const isClipping = [name, ...open].includes('clipPath');
      for (const [, attribute = '', quoted = ''] of attributes.matchAll(ATTRIBUTE)) {
        const value = quoted.slice(1, -1);
        if (!isPlainAttribute(name, attribute, value)) return false;
        if (isRoot && /^(width|height)$/.test(attribute) && !SIZE.test(value)) return false;
        if (isClipping && value.includes('url(')) return false;
        references += value.split('url(').length - 1;
      }
      elements += 1;
      if (name === 'g') groups += 1;
      if (!isEmpty) open.push(name);
      if (elements > MAX_ELEMENTS || groups > MAX_GROUPS || open.length > MAX_DEPTH) return false;
    } else if (open.at(-1) === 'style') {
      if (!isPlainSheet(content)) return false;
    } else if (open.some((outer) => TEXTS.includes(outer))) {
      words += content.length;
      if (words > MAX_TEXT_LENGTH) return false;
    }
  }
  return elements > 0 && open.length === 0 && references * longestShared <= MAX_SHARED_LENGTH;
}

const MAX_ELEMENTS = 3000;
const MAX_DEPTH = 30;
/** Each may be faded, and is then painted on a sheet of its own. */
const MAX_GROUPS = 500;
const MAX_TEXT_LENGTH = 2000;
/** The time to draw a line that crosses itself grows with the square of its length. */
const MAX_LINE_LENGTH = 32 * 1024;
/** Of all that gradients and clips add when they are written out at each use. */
const MAX_SHARED_LENGTH = 1024 * 1024;

/** In any other encoding, a browser could read another text than we do. */
const HEAD = /^(<\?xml\s+version=["']1\.\d["'](\s+encoding=["']utf-8["'])?(\s+standalone=["'](yes|no)["'])?\s*\?>)?/i;
/** A comment, a document type without entities of its own, the end or the start of an element, or text. */
const PART =
  /<!--[\s\S]*?-->|<!DOCTYPE\s+svg[^<>[\]]*>|<\/([\w:.-]+)\s*>|<([\w:.-]+)((?:\s+[\w:.-]+\s*=\s*(?:"[^"<&]*"|'[^'<&]*'))*)\s*(\/?)>|([^<]+)/;
const ATTRIBUTE = /([\w:.-]+)\s*=\s*("[^"]*"|'[^']*')/g;

const listOf = (names: string) => new Set(names.split(/\s+/));

const TEXTS = ['text', 'tspan'];
const GRADIENTS = ['linearGradient', 'radialGradient'];
/** Written once, drawn at every use. */
const SHARED = ['clipPath', ...GRADIENTS];
const ELEMENTS = new Set([
  ...listOf('svg g defs title desc metadata style path rect circle ellipse line polyline polygon stop'),
  ...TEXTS,
  ...SHARED,
]);

/** Remarks of drawing programs, which browsers skip. */
const REMARK = /^(sodipodi|inkscape|rdf|cc|dc|serif|sketch|figma):/;
const SVG_NAMESPACE = 'http://www.w3.org/2000/svg';
const DRAWN_NAMESPACES = [SVG_NAMESPACE, 'http://www.w3.org/1999/xhtml'];

const ATTRIBUTES = listOf(
  `id class version baseProfile role focusable type lang x y x1 y1 x2 y2 cx cy r rx ry fx fy fr dx dy width
  height viewBox preserveAspectRatio transform gradientTransform gradientUnits spreadMethod offset clipPathUnits`,
);
/** As attributes and in styles. Dashes are missing on purpose: a short line can have millions. */
const PROPERTIES = listOf(
  `fill fill-opacity fill-rule stroke stroke-width stroke-opacity stroke-linecap stroke-linejoin stroke-miterlimit
  opacity color stop-color stop-opacity clip-path clip-rule display visibility overflow paint-order vector-effect
  shape-rendering text-rendering image-rendering color-rendering color-interpolation enable-background font-family
  font-size font-weight font-style font-stretch font-variant text-anchor text-align letter-spacing word-spacing
  line-height white-space dominant-baseline`,
);
const REFERENCE = /^url\((["']?)#[\w.:-]+\1\)$/;
const PLAIN_VALUE = /^([\w\s#%.,'"+-]|(?<=\b(rgb|hsl)a?)\(|\))*$/i;
const SIZE = /^\d{1,4}(\.\d*)?(px|pt|mm|%)?$/;

const isPlainName = (name: string) => ELEMENTS.has(name) || REMARK.test(name);

function isPlainAttribute(element: string, name: string, value: string): boolean {
  if (name === 'xmlns') return value === SVG_NAMESPACE;
  if (name.startsWith('xmlns:')) return name === 'xmlns:svg' || !DRAWN_NAMESPACES.includes(value);
  if (name === 'style') return isPlainStyle(value);
  if (name === 'd' || name === 'points') return value.length <= MAX_LINE_LENGTH;
  if (/^(xlink:)?href$/.test(name)) return GRADIENTS.includes(element) && /^#[\w.:-]+$/.test(value);
  const isUnseen = ATTRIBUTES.has(name) || REMARK.test(name) || /^(xml:|data-|aria-)/.test(name);
  return isUnseen || REMARK.test(element) || isPlainProperty(name, value);
}

function isPlainProperty(name: string, value: string): boolean {
  if (/^(none|normal|auto)$/.test(value)) return true;
  return PROPERTIES.has(name) && (REFERENCE.test(value) || PLAIN_VALUE.test(value));
}

function isPlainStyle(style: string): boolean {
  return style.split(';').every((declaration) => {
    const [name = '', ...value] = declaration.split(':').map((piece) => piece.trim());
    return !name || isPlainProperty(name, value.join(':'));
  });
}

/** Such as ".st1, .st2". Anchored: to look for them all over a long sheet could take minutes. */
const CLASSES = /^\s*\.[\w-]+(?:\s*,\s*\.[\w-]+)*\s*$/;

/** Classes with colours and the like, as drawing programs write them. */
function isPlainSheet(sheet: string): boolean {
  const rules = sheet.split('}');
  const rest = rules.pop() ?? '';
  return rest.trim() === '' && rules.every(isPlainRule);
}

function isPlainRule(rule: string): boolean {
  const [classes = '', style, ...more] = rule.split('{');
  if (style === undefined || more.length > 0 || !CLASSES.test(classes)) return false;
  return !style.includes('url') && isPlainStyle(style);
}
