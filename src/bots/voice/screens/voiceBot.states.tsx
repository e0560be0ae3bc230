/*
 * Renders the panel in its typical states for the gallery, with a session from createBotScene
 * behind it. A scene joins the call, receives its state through the channel and then has the
 * remaining store fields set directly, so errors and loading can be shown without making a request
 * fail or wait.
 */
import { useState } from 'react';
import { showStates } from '../../../widgets/gallery/states';
import type { BotSessionState } from '../session/botState';
import { botState, CONFIG, createBotScene } from '../testing/botScene';
import { VoiceBotPanel } from './VoiceBotPanel';

/**
 * Odd entries are the bot's. One sender has a very long name, to show how the transcript copes
 * with it.
 */
const transcript = [
  ['Тимур Саидов', 'Вера, сколько выходит за три дня?'],
  ['Вера', 'Сорок два километра. Самый длинный день второй: восемнадцать.'],
  ['Александра Вишневская-Долгорукова, младшая сестра', 'А если ветер будет встречный?'],
  ['Вера', 'Тогда выходите пораньше и держитесь за островами.'],
].map(([senderName, text], index) => ({ id: `${index}`, ts: Date.now(), senderName, text, isBot: index % 2 === 1 }));

/**
 * Any field of the session's store can be given as a prop; what isn't joined, muted or compact
 * goes into the store as it is.
 */
interface SceneProps extends Partial<BotSessionState> {
  joined?: boolean;
  muted?: boolean;
  compact?: boolean;
}

function Scene({ joined = true, muted = false, compact, ...shown }: SceneProps) {
  // The initialiser runs once per mount, so a rerender keeps the same session and doesn't join
  // again.
  const [botSession] = useState(() => {
    const scene = createBotScene();
    const bot = scene.createBot();
    scene.joinCall();
    scene.channel.receive('voice-bot:state', shown.state);
    // Comes last, so that the given fields win over what joining and the event have left. Loading
    // is false unless the scene asks for it.
    bot.store.setState({ loading: false, ...shown });
    // A fixed level, so that the meter isn't drawn empty.
    bot.hearing.meter.setState({ micLevel: 34 });
    return bot;
  });
  return (
    <div style={compact ? undefined : { display: 'flex', height: 576 }}>
      <VoiceBotPanel {...{ botSession, joined, muted, compact }} roomId="kitchen" isDev onClose={() => undefined} />
    </div>
  );
}

/**
 * Long enough to press against the header's buttons while the bot speaks.
 */
const longName = { ...CONFIG, name: 'Верочка Всезнающая Штурманская' };

export default showStates('Голосовой бот', {
  Загрузка: () => <Scene loading />,
  Позвать: () => <Scene state={botState({ active: false, config: null })} />,
  'Не настроен': () => <Scene state={botState({ active: false, config: null, serviceConfigured: false })} />,
  Слушает: () => <Scene state={botState({ transcript })} />,
  'Говорит, с ошибкой': () => (
    <Scene
      state={botState({ transcript, status: 'speaking', config: longName })}
      isRecordingUtterance
      error="Нет связи с сервером. Проверьте адрес сервера и подключение к интернету."
    />
  ),
  'Без звонка': () => <Scene state={botState()} joined={false} />,
  'На телефоне, без микрофона': () => <Scene state={botState({ transcript, status: 'thinking' })} muted compact />,
});
