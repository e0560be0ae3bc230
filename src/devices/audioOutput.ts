import { type AudioRoutes, nativeSetAudioRoute } from '../core/native/callAudio';
import { chosenDevices } from './chosenDevices';

/** The Android shell routes the sound of the whole app. For the page these are all the default output. */
const ROUTES = ['speaker', 'earpiece', 'bluetooth', 'wired'];

/** An event of the window. Its detail is the chosen output, "" for the default one. */
const OUTPUT_CHANGED = 'qel-audio-output-changed';

/** What `setSinkId` takes: "" is the default output. */
export function sinkIdOf(outputId: string): string {
  return outputId === 'default' || ROUTES.includes(outputId) ? '' : outputId;
}

/** Lets the element sound from the given output, or from the chosen one. */
export function applySavedAudioOutput(element: HTMLMediaElement, outputId = chosenDevices.load('outputId')): void {
  const sinkId = sinkIdOf(outputId);
  // Not every browser can. A device that was unplugged is refused, and the sound stays where it is.
  if (element.sinkId !== undefined && element.sinkId !== sinkId) element.setSinkId(sinkId).catch(() => undefined);
}

/** Calls follow the choice itself, players the event, and the Android shell is told. */
export function chooseOutput(outputId: string): void {
  chosenDevices.set({ outputId });
  void nativeSetAudioRoute(outputId);
  const detail = outputId === 'default' ? '' : outputId;
  window.dispatchEvent(new CustomEvent(OUTPUT_CHANGED, { detail }));
}

export function onOutputChange(listener: (outputId: string) => void, signal: AbortSignal): void {
  window.addEventListener(OUTPUT_CHANGED, (event) => listener((event as CustomEvent<string>).detail), { signal });
}

/** The chosen route as long as it is there, else the one in use. */
export function findRoute(chosen: string, { routes, active }: AudioRoutes): string {
  const isListed = (route: string) => routes.some(({ id }) => id === route);
  if (routes.length === 0 || isListed(chosen)) return chosen;
  return isListed(active) ? active : 'speaker';
}
