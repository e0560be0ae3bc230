/*
 * Drives the back and Escape stacks directly, with no component and with a plain object in place
 * of a keyboard event. Both stacks live in their modules and outlast a test, so each test takes
 * out what it registered. A leftover would answer presses in the next test and spoil its check
 * that nothing is open.
 */
import { describe, expect, it, vi } from 'vitest';
import { invokeTopBackHandler, registerBackHandler } from './backHandlers';
import { handleGlobalEscape, registerEscapeHandler } from './escapeHandlers';

describe('back presses', () => {
  it('close the newest overlay first, whichever was closed meanwhile', () => {
    const closed: string[] = [];
    const open = (name: string) =>
      registerBackHandler(() => {
        closed.push(name);
        return true;
      });

    const closeA = open('A');
    const closeB = open('B');
    const closeC = open('C');
    // Taking B out of the middle leaves A and C, so the next two presses reach C and then A.
    closeB();
    invokeTopBackHandler();
    closeC();
    closeC(); // a second removal must not take somebody else's place
    invokeTopBackHandler();
    const closeAgain = open('B again');
    invokeTopBackHandler();
    closeAgain();
    closeA();

    expect(closed).toEqual(['C', 'A', 'B again']);
    expect(invokeTopBackHandler()).toBe(false);
  });

  it('go on to the overlay below when one declines or breaks', () => {
    const bottom = vi.fn(() => true);
    // Asked from the newest down: the last declines with false, the middle one throws, and only
    // then does the bottom one answer true.
    const removals = [
      registerBackHandler(bottom),
      registerBackHandler(() => {
        throw new Error('broken');
      }),
      registerBackHandler(() => false),
    ];

    expect(invokeTopBackHandler()).toBe(true);
    expect(bottom).toHaveBeenCalledOnce();
    for (const remove of removals) remove();
  });
});

describe('Escape', () => {
  const press = (properties: Partial<KeyboardEvent> = {}) => {
    const event = { key: 'Escape', isComposing: false, preventDefault: vi.fn(), stopImmediatePropagation: vi.fn() };
    // The spread copies references to the same mocks, so their calls can be read from `event`
    // although the handler gets another object.
    handleGlobalEscape({ ...event, ...properties } as unknown as KeyboardEvent);
    return event.stopImmediatePropagation.mock.calls.length > 0;
  };

  it('closes only the newest overlay, even when that breaks', () => {
    const below = vi.fn();
    const removeBelow = registerEscapeHandler(below);
    const removeTop = registerEscapeHandler(() => {
      throw new Error('broken');
    });

    expect(press()).toBe(true);
    expect(below).not.toHaveBeenCalled();
    removeTop();
    expect(press()).toBe(true);
    expect(below).toHaveBeenCalledOnce();
    removeBelow();
  });

  it('is left to the page when no overlay is open, and to the input method while composing', () => {
    expect(press()).toBe(false);
    const remove = registerEscapeHandler(vi.fn());
    expect(press({ isComposing: true })).toBe(false);
    expect(press({ key: 'Enter' })).toBe(false);
    remove();
  });
});
