/**
 * A ref that keeps the height of its element in a variable of the page, as long as the element is there. Padding doesn't
 * count: at an edge of the screen that is the system's bar, which others know of.
 */
export function reportHeight(variable: `--qel-${string}`): (element: HTMLElement | null) => (() => void) | undefined {
  return (element) => {
    if (!element) return undefined;
    const { style } = document.body;
    const sizes = new ResizeObserver(([size]) => style.setProperty(variable, `${size?.contentRect.height ?? 0}px`));
    sizes.observe(element);
    return () => {
      sizes.disconnect();
      style.removeProperty(variable);
    };
  };
}
