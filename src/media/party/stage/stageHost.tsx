import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { getDesktopBridge } from '../../../core/native/desktopBridge';
import { moveElement } from '../../engine/ownedVideo';
import { partyEngine, watchParty } from '../watchParty';
import { PartyStage } from './PartyStage';
import { partyScreen } from './partyScreen';
import { type StageSize, stagePlace } from './stagePlace';

type PipModeEvent = Event & { detail?: { active?: unknown; inPictureInPictureMode?: unknown } };

/** Lives as long as the page, so that no change of screen or layout takes a player's frame with it. */
const host = document.createElement('div');

/** Shows the stage in this element whenever the party's screen is shown. Returns the undocking. */
export function dockStage(dock: HTMLElement | null, size: StageSize): () => void {
  stagePlace.setState({ dock, size });
  return () => {
    if (stagePlace.getState().dock === dock) stagePlace.setState({ dock: null });
  };
}

/** Runs synchronously: the stage must have left a dock before React removes that from the page. */
function moveHost(): void {
  const { dock, nativePipActive, reloads } = stagePlace.getState();
  const target = dock && partyScreen.getState().isShown && !nativePipActive ? dock : document.body;
  if (host.parentElement === target || moveElement(host, target)) return;
  stagePlace.setState({ reloads: reloads + 1 });
}

function followPipMode({ detail }: PipModeEvent): void {
  stagePlace.setState({ nativePipActive: Boolean(detail?.active ?? detail?.inPictureInPictureMode) });
}

function detachPlayingVideo(): void {
  const video = partyEngine.getMediaElement();
  if (!watchParty.store.getState().party || video.paused || video.ended || document.pictureInPictureElement) return;
  video.requestPictureInPicture().catch(() => undefined); // refused: the sound goes on
}

document.body.append(host);
stagePlace.subscribe(moveHost);
partyScreen.subscribe(({ isShown }) => {
  moveHost();
  if (isShown) watchParty.setView({ floatingCollapsed: false });
});
window.addEventListener('qel:pip-mode-changed', followPipMode);
getDesktopBridge()?.onWindowMinimized?.(detachPlayingVideo);
createRoot(host).render(
  <StrictMode>
    <PartyStage />
  </StrictMode>,
);
