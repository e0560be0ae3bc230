/*
 * Describes, as plain data, requests and events that the sweep tests send as they are, send as the
 * wrong person, or spoil. `samplesFor` takes ids and people from one scene, binds the ids to small
 * builders made by `on`, and returns the finished list. The list fits that scene alone, because
 * its ids exist only on that scene's server. `send` turns an entry into an HTTP request or a
 * socket event, depending on whether its name contains a space. Each entry leaves its effects
 * behind for the later ones, so a new entry needs the right place as well as the right fields.
 */
import { DEMO_TRACK_PATH } from '../../../protocol/media/party';
import { STICKER_FILES } from '../../testing/stickerFiles';
import { verifiers } from '../../testing/testPerson';
import { SOUND, type SweepScene, UPLOAD_SIZES } from './sweepScene';

/** The least that a caller has to be. "owner" also stands for author, host and the person whose profile it is. */
export type Right = 'nobody' | 'account' | 'member' | 'owner' | 'developer';

/** A sound request. */
export interface Sample {
  /** "METHOD /pattern", or the name of an event. */
  name: string;
  /**
   * Decides who must be refused, and also who sends the sample when `by` is absent: the developer
   * for "developer", the owner for the rest. Too low a right weakens the test without a failure.
   * With "account" only a caller without a token is tried, while "member" adds the stranger, the
   * removed one and the developer.
   */
  right: Right;
  /** Values for the pattern's parameters, in their order. */
  ids?: string[];
  /** The query of GET and DELETE, the texts of a form, else the JSON. */
  fields?: Record<string, unknown>;
  /** Makes it a form. Without a field, the bytes are the whole body. */
  file?: { field?: string; bytes: Buffer };
  /** Who sends it, where that is neither the owner nor the developer. */
  by?: 'member' | 'stranger';
  /** The status that it gets in this scene, where it can't succeed. */
  refusal?: number;
  /** Whoever lacks the right gets no refusal: nothing happens. */
  isIgnored?: boolean;
}

/**
 * The builders take name and right as arguments of their own, so they are left out here. `ids` and
 * `fields` remain possible, and would win over what the builder was given.
 */
type Details = Omit<Sample, 'name' | 'right'>;

/** One for each route and event. They run in this order, so what ends something comes after what needs it. */
export function samplesFor(scene: SweepScene): Sample[] {
  // `uploadId` is an upload that has been started but has no chunk yet. The samples send its only
  // chunk, complete it and then delete it, in that order. The sample for `POST /api/upload/init`
  // starts a separate upload that no later sample uses.
  const { roomId, partyId, botId, messageId, packId, guestId, trackId, uploadId, speechId } = scene;
  // The member is the target of the voice signal and of the change of host. The stranger's account
  // is deleted near the end, after the samples that the stranger sends.
  const { owner, member, stranger } = scene.people;
  // Works in two steps: the ids first, then the rest. `on(roomId, botId)('owner', 'PATCH
  // /api/rooms/:id/bots/:botId')` gives a sample whose address `send` completes by putting the
  // first id in place of `:id` and the second in place of `:botId`. Only their order counts, and a
  // parameter without an id becomes empty. `details` is spread last, so its keys win. If `fields`
  // is left out of a POST without a file, the body is `{}`.
  const on =
    (...ids: string[]) =>
    (right: Right, name: string, fields?: Sample['fields'], details?: Details): Sample => ({
      name,
      right,
      ids,
      fields,
      ...details,
    });
  // For events and for routes without parameters. The list of ids is empty, so the junk ids are
  // skipped.
  const plain = on();
  // The address names the owner, who is also the sender, so anybody else who uses it is reaching
  // for another person's profile.
  const self = on(owner.id);
  // Serves the voice bot's routes as well. Their parameter is called `:roomId` instead of `:id`,
  // which makes no difference, because ids are filled in by position.
  const room = on(roomId);
  // The room has to come first, as in the pattern. The sample that deletes this bot follows those
  // that change it, and the one that creates another bot doesn't depend on it.
  const bot = on(roomId, botId);
  // This is the scene's message with a file. Pinning, reading, reacting and editing all need it,
  // so its deletion stands near the end of the list. The polls use a message of their own.
  const message = on(messageId);
  // Adding a sticker and deleting the scene's sticker both come before the deletion of the pack.
  // The pack is made public before the stranger subscribes.
  const pack = on(packId);
  // Near the end the member becomes host and then leaves, and after that the owner's request to
  // delete the party is still expected to succeed. Keep those three samples in this order.
  const party = on(partyId);
  // Each route expects the file under its own field name, such as "avatar", "media" or "sticker".
  // The bytes are a real PNG, because a handler may judge the content: the sticker route finds the
  // kind from the bytes.
  const picture = (field: string) => ({ file: { field, bytes: STICKER_FILES.png } });
  // Plain words are enough, as registration and the change of password carry them and are expected
  // to succeed. They are spread into the fields, so junk is tried in place of each one.
  const keys = { publicKeyJwk: 'key', encryptedPrivateKey: 'key', kdfSalt: 'salt' };
  // Aimed at the guest, who has been invited to the group without a wrapped code. When the key is
  // rotated, this object sits inside the `memberInvites` list, so junk also lands at
  // `memberInvites[0].targetUserId`.
  const wrap = { targetUserId: guestId, encryptedCodeForTarget: 'wrap' };
  // Epoch 1 is the group's key before the rotation. The sample that rotates it sends `newKeyEpoch:
  // 2`, so it stands after both samples that carry these codes.
  const roomCodes = [{ roomId, keyEpoch: 1, encryptedCode: 'copy', encryptedKeyHistory: 'history' }];
  // Sent nested under `config` when the bot joins, and flat when its settings are changed, so the
  // same fields meet junk at two depths.
  const voice = { name: 'Вера', traits: 'добрая', voiceId: 'irina', responseMode: 'free', bargeIn: true };
  // The address belongs to a file that the scene has uploaded to this party. The scene has queued
  // one track already, so with this one there are at least two, and the sample that moves a track
  // from 0 to 1 has both places.
  const track = { url: scene.song.url, title: 'Песня', artist: 'Хор', kind: 'audio', duration: 1 };
  // Names under `.invalid` are reserved and never resolve, so no outside server is asked. The
  // proxy therefore has 502 as its expected status, while the request for the title is still
  // expected to succeed.
  const link = { url: 'https://media.invalid/song.mp3' };
  // Used for events alone. The test of refusals accepts any status for them, but still fails if
  // one changes a row or an upload, or reaches another person.
  const ignored = { isIgnored: true };
  // The finished names are compared with the recorded routes letter for letter, so `:id` and
  // `:name` must be spelled as the server spells them.
  const parties = '/api/watch-party/rooms';

  return [
    plain('nobody', 'GET /api/health'),
    plain('nobody', 'GET /api/version'),
    plain('nobody', 'POST /api/auth/register', { username: 'newcomer', authHash: 'hash', ...keys }),
    plain('nobody', 'POST /api/auth/login', { username: 'anna', ...verifiers('пароль') }),
    plain('nobody', 'GET /api/auth/queue', { attempt: 'x' }),
    plain('account', 'GET /api/search', { q: 'an' }),
    on(guestId)('account', 'GET /api/users/:id'),
    self('owner', 'POST /api/users/:id/e2ee-keys', keys, { refusal: 409 }),
    self('owner', 'POST /api/users/:id/profile', { profileStyle: { frameId: 'none' }, profileMedia: [''] }),
    self('owner', 'POST /api/users/:id/avatar', {}, picture('avatar')),
    self('owner', 'POST /api/users/:id/banner', {}, picture('banner')),
    self('owner', 'POST /api/users/:id/bg', {}, picture('bg')),
    self('owner', 'POST /api/users/:id/gallery', {}, picture('media')),
    self('owner', 'DELETE /api/users/:id/banner'),
    self('owner', 'DELETE /api/users/:id/bg'),
    self('owner', 'DELETE /api/users/:id/gallery', { url: '/uploads/picture.png' }),
    plain('account', 'GET /api/friends'),
    plain('account', 'POST /api/friends/request', { targetUsername: 'stranger' }),
    plain('owner', 'POST /api/friends/respond', { friendshipId: scene.friendshipId, action: 'accept' }),

    plain('account', 'GET /api/rooms'),
    plain('account', 'GET /api/rooms/key-requests'),
    plain('account', 'POST /api/rooms/create', { name: 'Беседа', encryptedCode: 'copy' }),
    plain('account', 'POST /api/rooms/dm', { targetUserId: guestId }),
    plain('account', 'POST /api/rooms/saved', { encryptedCode: 'copy' }),
    room('member', 'GET /api/rooms/:id/members'),
    room('owner', 'POST /api/rooms/:id/rename', { name: 'Другая' }),
    room('owner', 'POST /api/rooms/:id/avatar', {}, picture('avatar')),
    room('member', 'POST /api/rooms/:id/pin', { messageId }),
    room('member', 'DELETE /api/rooms/:id/pin'),
    room('member', 'POST /api/rooms/:id/rekey', wrap),
    room('member', 'POST /api/rooms/:id/invite', wrap),
    room('member', 'GET /api/rooms/:id/key-proofs'),
    room('member', 'POST /api/rooms/:id/refuse-key', { invitedEncryptedCode: 'wrap' }, { refusal: 409 }),
    room('member', 'POST /api/rooms/:id/save-encrypted-code', { encryptedCode: 'copy' }),

    room('member', 'GET /api/rooms/:id/messages', { limit: 5, before: 1 }),
    on(roomId, messageId)('member', 'GET /api/rooms/:id/messages/:messageId'),
    plain('member', 'message:send', { roomId, type: 'poll', text: 'sealed', pollData: scene.pollData }),
    plain('member', 'message:reaction', { messageId, emoji: '👍' }),
    plain('member', 'message:listened', { messageId }, { by: 'member' }),
    plain('member', 'messages:read', { roomId }, { by: 'member' }),
    plain('member', 'typing:start', { roomId }),
    plain('member', 'typing:stop', { roomId }, ignored),
    message('member', 'POST /api/messages/:id/reactions', { emoji: '👍' }),
    message('owner', 'PATCH /api/messages/:id', { text: 'sealed' }),
    plain('member', 'POST /api/polls/vote', { messageId: scene.pollId, optionId: 'yes' }),
    plain('owner', 'POST /api/polls/close', { messageId: scene.pollId }),

    plain('account', 'POST /api/upload', {}, picture('file')),
    plain('account', 'POST /api/upload/init', UPLOAD_SIZES),
    on(uploadId, '0')('owner', 'PUT /api/upload/chunk/:uploadId/:index', undefined, {
      file: { bytes: Buffer.alloc(UPLOAD_SIZES.encryptedSize) },
    }),
    on(uploadId)('owner', 'POST /api/upload/complete/:uploadId'),
    on(uploadId)('owner', 'DELETE /api/upload/:uploadId'),
    plain('account', 'POST /api/media/sign', { resource: scene.fileUrl }),
    on(scene.fileUrl.replace('/uploads/', ''))('member', 'GET /uploads/:name', { mt: '1.2.3' }),
    plain('account', 'GET /api/media/proxy', link, { refusal: 502 }),
    plain('account', 'GET /api/media/resolve-meta', link),
    plain('account', 'GET /api/media/yt-resolve', { v: 'abcdefghijk' }, { refusal: 503 }),
    on('abcdefghijk', '360p')('account', 'GET /api/media/yt-stream/:videoId/:quality', {}, { refusal: 503 }),

    plain('account', 'GET /api/stickers/packs'),
    plain('account', 'GET /api/stickers/discover', { q: 'пак' }),
    plain('account', 'POST /api/stickers/packs', { name: 'Пак' }),
    pack('account', 'GET /api/stickers/packs/:id'),
    pack('owner', 'PATCH /api/stickers/packs/:id', { isPublic: true }),
    pack('account', 'POST /api/stickers/packs/:id/subscribe', {}, { by: 'stranger' }),
    pack('account', 'DELETE /api/stickers/packs/:id/subscribe', {}, { by: 'stranger' }),
    pack('owner', 'POST /api/stickers/packs/:id/stickers', { emoji: '🐈' }, picture('sticker')),
    on(scene.stickerId)('owner', 'DELETE /api/stickers/:id'),
    pack('owner', 'DELETE /api/stickers/packs/:id'),
    plain('account', 'GET /api/stickers/telegram/status'),
    on(scene.jobId)('owner', 'GET /api/stickers/import/jobs/:id'),
    on(scene.jobId)('owner', 'DELETE /api/stickers/import/jobs/:id'),
    plain('account', 'POST /api/stickers/import/telegram', { packInput: 'cats' }),

    plain('member', 'voice:join', { roomId }),
    plain('member', 'voice:update-state', { roomId, muted: true }, ignored),
    plain('member', 'voice:signal', { to: member.socket.id, signal: { type: 'offer' } }, ignored),
    room('member', 'GET /api/voice-bot/:roomId/state'),
    on(roomId, speechId)('member', 'GET /api/voice-bot/:roomId/speech/:speechId'),
    room('member', 'POST /api/voice-bot/:roomId/join', { config: voice }),
    room('member', 'PATCH /api/voice-bot/:roomId/config', voice),
    room('member', 'POST /api/voice-bot/:roomId/prompt', { text: 'Привет' }),
    room('member', 'POST /api/voice-bot/:roomId/utterance', {}, { file: { field: 'audio', bytes: SOUND } }),
    plain('member', 'voice-bot:playback-ended', { roomId, speechId }, ignored),
    plain('member', 'voice-bot:interrupt', { roomId }, ignored),
    room('member', 'POST /api/voice-bot/:roomId/interrupt'),
    room('member', 'POST /api/voice-bot/:roomId/clear-memory'),
    room('member', 'POST /api/voice-bot/:roomId/leave'),
    plain('account', 'voice:leave'),

    room('member', 'GET /api/rooms/:id/bots'),
    room('owner', 'POST /api/rooms/:id/bots/generate-character', { name: 'Макс' }),
    bot('owner', 'POST /api/rooms/:id/bots/:botId/key', { encryptedCodeForTarget: scene.botWrap }),
    bot('owner', 'PATCH /api/rooms/:id/bots/:botId', { enabled: false }),
    bot('owner', 'POST /api/rooms/:id/bots/:botId/clear-memory'),
    bot('owner', 'DELETE /api/rooms/:id/bots/:botId'),
    room('owner', 'POST /api/rooms/:id/bots', { name: 'Ева' }),

    plain('account', `GET ${parties}`),
    plain('account', `POST ${parties}`, { name: 'Кино' }),
    plain('account', `GET ${DEMO_TRACK_PATH}`),
    party('member', `POST ${parties}/:id/join`),
    party('member', `POST ${parties}/:id/invite`, { targetUserId: guestId }),
    party('owner', `POST ${parties}/:id/decline`, {}, { refusal: 403 }),
    party('owner', `POST ${parties}/:id/upload`, {}, { file: { field: 'file', bytes: SOUND } }),
    on(partyId, scene.song.fileName)('member', `GET ${parties}/:id/files/:name`),
    plain('member', 'wp:join-socket', { partyId }),
    plain('member', 'wp:chat:send', { partyId, text: 'Привет' }),
    plain('owner', 'wp:queue:add', { partyId, track }),
    plain('owner', 'wp:queue:move', { partyId, from: 0, to: 1 }),
    plain('member', 'wp:track:update-title', { partyId, trackId, title: 'Песня' }),
    plain('owner', 'wp:playback:action', { partyId, action: 'play', currentTime: 0 }),
    plain('owner', 'wp:playback:action', { partyId, action: 'rate', playbackRate: 1.5 }),
    plain('owner', 'wp:playback:action', { partyId, action: 'select', index: 0 }),
    plain('member', 'wp:playback:action', { partyId, action: 'next', fromEnded: true, expectedTrackId: trackId }),
    plain('member', 'wp:track:failed', { partyId, expectedTrackId: trackId }),
    plain('member', 'wp:pause-request:toggle', { partyId }, { by: 'member' }),
    plain('owner', 'wp:pause-request:fulfill', { partyId, dismissOnly: true }),
    plain('owner', 'wp:queue:remove', { partyId, trackId }),
    plain('owner', 'wp:queue:clear', { partyId }),
    plain('owner', 'wp:mode:set', { partyId, controlMode: 'all' }),
    plain('member', 'wp:leave-socket', { partyId }, ignored),
    plain('owner', 'wp:transfer-host', { partyId, targetUserId: member.id }),
    party('member', `POST ${parties}/:id/leave`, {}, { by: 'member' }),
    party('owner', `DELETE ${parties}/:id`),

    plain('developer', 'GET /api/dev/users'),
    plain('developer', 'GET /api/dev/telegram/status'),
    plain('developer', 'POST /api/dev/telegram/test'),
    plain('developer', 'POST /api/dev/telegram/config', { enabled: true }),
    plain('developer', 'GET /api/dev/ai-bot/status'),
    plain('developer', 'POST /api/dev/ai-bot/test'),
    plain('developer', 'POST /api/dev/ai-bot/config', { enabled: true }),
    plain('developer', 'GET /api/dev/yadisk/status', { quota: 1 }),
    plain('developer', 'POST /api/dev/yadisk/test'),
    plain('developer', 'POST /api/dev/yadisk/migrate'),
    plain('developer', 'POST /api/dev/yadisk/oauth/start'),
    plain('nobody', 'GET /api/dev/yadisk/oauth/callback', { state: 'guessed', code: 'code' }, { refusal: 400 }),
    plain('developer', 'POST /api/dev/yadisk/config', { enabled: true }),
    plain('developer', 'POST /api/dev/yadisk/disconnect'),

    plain('account', 'POST /api/auth/upgrade-kdf', { ...keys, roomCodes }, { refusal: 409 }),
    plain('account', 'POST /api/auth/change-password', {
      oldAuthHash: verifiers('пароль').authHash,
      newAuthHash: verifiers('пароль').authHash,
      ...keys,
      roomCodes,
    }),
    room('owner', 'POST /api/rooms/:id/rotate-key', {
      newKeyEpoch: 2,
      callerEncryptedCode: 'copy',
      memberInvites: [wrap],
    }),
    message('owner', 'DELETE /api/messages/:id'),
    room('owner', 'POST /api/rooms/:id/kick', { targetUserId: guestId }),
    room('member', 'POST /api/rooms/:id/leave', {}, { by: 'member' }),
    room('owner', 'DELETE /api/rooms/:id'),
    on(stranger.id)('developer', 'POST /api/dev/users/:id/password', { newAuthHash: 'hash' }),
    on(stranger.id)('developer', 'DELETE /api/dev/users/:id'),
    plain('account', 'POST /api/dev/activate', { code: 'code' }),
    plain('nobody', 'POST /api/auth/logout'),
  ];
}
