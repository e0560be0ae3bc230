/*
 * Lays out the call's video: one's own screen, then one's own camera, then the remote videos in
 * the order of the state. The streams come from the call's state, while the participants passed in
 * serve only to put names on the remote ones. `hasVideo` answers from the same three fields
 * whether there would be a tile at all.
 */
import type { VoiceParticipant } from '../../../protocol/calls';
import { useSessionState } from '../../widgets/session/SessionProvider';
import type { CallState } from '../session/callState';
import { useVoice } from '../session/useVoice';
import { MobileVideoTile } from './MobileVideoTile';
import css from './VideoStage.module.css';

const BADGES = { camera: 'Камера', screen: 'Экран' };

/**
 * One's own streams are null when absent, but the remote ones are a list, so an empty list has to
 * be told by its length.
 */
export function hasVideo({ cameraStream, screenStream, remoteVideos }: CallState): boolean {
  return cameraStream !== null || screenStream !== null || remoteVideos.length > 0;
}

/** All cameras and screens of the call, one's own first. */
export function VideoStage({ participants }: { participants: VoiceParticipant[] }) {
  const ownName = useSessionState(({ user }) => user?.displayName);
  const screenStream = useVoice((state) => state.screenStream);
  const cameraStream = useVoice((state) => state.cameraStream);
  const cameraFacing = useVoice((state) => state.cameraFacing);
  const remoteVideos = useVoice((state) => state.remoteVideos);
  const ownLabel = `${ownName || 'Вы'} (Вы)`;

  return (
    <div className={css.stage} data-qel-mobile-video-stage="true">
      {screenStream && <MobileVideoTile stream={screenStream} label={ownLabel} badge={BADGES.screen} kind="screen" />}
      {cameraStream && (
        <MobileVideoTile
          stream={cameraStream}
          label={ownLabel}
          badge={BADGES.camera}
          kind="camera"
          mirrored={cameraFacing === 'user'}
        />
      )}
      {remoteVideos.map(({ socketId, userId, kind, stream }) => {
        // Either id is enough, and the first participant that fits is taken. If nobody fits, or
        // the name is empty, the tile still appears under a general label.
        const sender = participants.find((one) => one.socketId === socketId || one.userId === userId);
        // One person can send a camera and a screen over the same socket, so the key needs the
        // kind. With the stream's id in it, a replaced stream gets a new tile.
        return (
          <MobileVideoTile
            key={`${socketId} ${kind} ${stream.id}`}
            stream={stream}
            label={sender?.displayName || 'Участник'}
            badge={BADGES[kind]}
            kind={kind}
          />
        );
      })}
    </div>
  );
}
