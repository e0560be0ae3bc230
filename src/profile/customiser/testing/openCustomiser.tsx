/*
 * Opens the customiser for a browser test and gives back ways to read its drafts and find its
 * elements. Each report of the wrapper joins a history, and its last entry is the current state.
 */
import '../../../widgets/look/scale.css';
import '../../../widgets/look/ground.css';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { trimGallerySlots } from '../../style/slots';
import { CustomiserWithDrafts, type CustomiserWithDraftsProps, type Drafts } from './CustomiserWithDrafts';

export async function openCustomiser(props: CustomiserWithDraftsProps = {}) {
  const history: Drafts[] = [];
  const draw = (more?: CustomiserWithDraftsProps) => (
    <CustomiserWithDrafts {...props} {...more} onDrafts={(latest) => void history.push(latest)} />
  );
  // Set before the render, so that the panel is laid out at this size from the start.
  await page.viewport(560, 2400);
  const { rerender, unmount } = await render(draw());
  const drafts = () => history.at(-1) as Drafts;

  return {
    drafts,
    unmount,
    // Builds on the first props, not on an earlier update. The drafts stay as edited, since the
    // same component keeps its state.
    update: (more: CustomiserWithDraftsProps) => rerender(draw(more)),
    /** The slots as `picturesOf` takes them. */
    letters: () =>
      trimGallerySlots(drafts().slots)
        .map((url) => url.at(-5) ?? '.')
        .join(''),
  };
}

export const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true });
export const tab = (name: string) => page.getByRole('tab', { name });

/**
 * Looks once and throws, where a page locator would be tried again, so the element must already be
 * drawn.
 */
export function marked(selector: string): HTMLElement {
  const element = document.querySelector<HTMLElement>(`[data-qel-${selector}]`);
  if (!element) throw new Error(`No element is marked ${selector}`);
  return element;
}

/** By its number on the screen. */
export const cell = (number: number) => marked(`builder-slot="${number - 1}"`);
