/*
 * Renders the call's videos as a fragment without a wrapper, so that each tile is a direct child
 * of the caller's grid. One's own screen comes first, then one's own camera, both flagged `own`,
 * then the remote videos, named by looking up their sender among the participants. The caller
 * chooses the badge of one's own screen and the attribute that marks the tiles.
 */
import type { VoiceParticipant } from '../../../protocol/calls';
import { useSessionState } from '../../widgets/session/SessionProvider';
import type { VoiceEngineState } from '../session/callState';
import { useVoice } from '../session/useVoice';
import { VoiceVideoTile } from './VoiceVideoTile';

const BADGES = { camera: 'Камера', screen: 'Экран' };

/**
 * An empty `remoteVideos` counts as no video, while one's own camera or screen counts as soon as
 * its stream is not null.
 */
export function hasVideo({ cameraStream, screenStream, remoteVideos }: VoiceEngineState): boolean {
  return cameraStream !== null || screenStream !== null || remoteVideos.length > 0;
}

interface VideoTilesProps {
  participants: VoiceParticipant[];
  /**
   * Replaces the usual screen badge on one's own tile only; a remote screen keeps the one from
   * `BADGES`.
   */
  ownScreenBadge: string;
  /** The attribute that carries each tile's kind. */
  mark: `data-qel-${string}`;
}

/** All cameras and screens of the call, one's own first, as cells for the caller's grid. */
export function VideoTiles({ participants, ownScreenBadge, mark }: VideoTilesProps) {
  const ownName = useSessionState(({ user }) => user?.displayName);
  const screenStream = useVoice((state) => state.screenStream);
  const cameraStream = useVoice((state) => state.cameraStream);
  const cameraFacing = useVoice((state) => state.cameraFacing);
  const remoteVideos = useVoice((state) => state.remoteVideos);
  // An empty name falls back too, because of `||`: the label is then "Вы (Вы)".
  const ownLabel = `${ownName || 'Вы'} (Вы)`;

  return (
    <>
      {screenStream && (
        <VoiceVideoTile own stream={screenStream} label={ownLabel} badge={ownScreenBadge} kind="screen" mark={mark} />
      )}
      {cameraStream && (
        <VoiceVideoTile
          own
          stream={cameraStream}
          label={ownLabel}
          badge={BADGES.camera}
          kind="camera"
          mark={mark}
          mirrored={cameraFacing === 'user'}
        />
      )}
      {remoteVideos.map(({ socketId, userId, kind, stream }) => {
        // A video whose sender is not in the list, by socket or by user, is still shown, under a
        // general label.
        const sender = participants.find((one) => one.socketId === socketId || one.userId === userId);
        return (
          <VoiceVideoTile
            key={`${socketId} ${kind} ${stream.id}`}
            stream={stream}
            label={sender?.displayName || 'Участник'}
            badge={BADGES[kind]}
            kind={kind}
            mark={mark}
          />
        );
      })}
    </>
  );
}
