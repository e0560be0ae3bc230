/*
 * Tries the audio settings in a real browser: the microphone test, the ways it can fail, and what
 * is stored. Each request for a microphone still goes to the browser, but the settings are handed
 * a steady hum instead. `askedFor` keeps the constraints and `opened` the tracks, which shows
 * whether the right device was wanted and whether anything stayed open. The choices are shared by
 * the whole module, so they are read once at the start and put back after each test.
 */
import '../../widgets/look/scale.css';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { chosenDevices } from '../../devices/chosenDevices';
import { stopTracks } from '../../devices/openDevices';
import { clearNotice, noticeStore } from '../../widgets/notices/notices';
import { audioPreferences } from '../audioPreferences';
import { AudioSettingsAndMicTest } from './AudioSettingsAndMicTest';

const usual = { devices: chosenDevices.getState(), audio: audioPreferences.getState() };
let opened: MediaStreamTrack[];
let askedFor: (MediaTrackConstraints | undefined)[];

let context: AudioContext;

/** In place of the test microphone's short beep, which a busy machine lets pass between two frames. */
function createHum(): MediaStream {
  const hum = new OscillatorNode(context, { type: 'sawtooth', frequency: 220 });
  const microphone = new MediaStreamAudioDestinationNode(context);
  hum.connect(microphone);
  // Nothing stops it here; it sounds until `afterEach` closes the context.
  hum.start();
  return microphone.stream;
}

beforeEach(() => {
  context = new AudioContext();
  opened = [];
  askedFor = [];
  const { mediaDevices } = navigator;
  // Taken before the spy is set. Looked up inside the mock, it would be the mock itself and call
  // itself without end.
  const open = mediaDevices.getUserMedia.bind(mediaDevices);
  vi.spyOn(mediaDevices, 'getUserMedia').mockImplementation(async (constraints) => {
    // Noted before the browser answers, so a refused request counts as well.
    askedFor.push(constraints?.audio as MediaTrackConstraints);
    stopTracks(await open(constraints)); // the browser still decides whether there is such a device
    const stream = createHum();
    opened.push(...stream.getTracks());
    return stream;
  });
});
afterEach(async () => {
  await context.close();
  vi.restoreAllMocks();
  clearNotice();
  chosenDevices.set(usual.devices);
  audioPreferences.set(usual.audio);
  // Comes last, since putting the choices back can write to the storage again.
  localStorage.clear();
});

const show = () => render(<AudioSettingsAndMicTest compact />);
const eventually = expect.poll;
/**
 * Counts the tracks of the hum only. A stopped one reads `ended` and drops out.
 */
const liveTracks = () => opened.filter(({ readyState }) => readyState === 'live').length;

describe('microphone test', () => {
  it('lets people hear themselves through one microphone at a time, until the settings close', async () => {
    // It would take the hum for noise.
    audioPreferences.set({ noiseSuppression: false });
    const screen = await show();
    await screen.getByRole('button', { name: 'Тест микрофона' }).click();
    await expect.element(screen.getByRole('button', { name: 'Тест микрофона: ВКЛ' })).toBeVisible();
    // Wants a level above zero: `7%` matches, `0%` and the dash don't.
    await eventually(() => screen.container.textContent).toMatch(/Уровень сигнала [1-9]\d*%/);

    const inputs = screen.getByRole('combobox', { name: 'Микрофон' });
    await eventually(() => inputs.getByRole('option').elements().length).toBeGreaterThan(1);
    // The last of at least two options, so that choosing it changes the device while the test is
    // running.
    const other = inputs.getByRole('option').elements().at(-1) as HTMLOptionElement;
    await inputs.selectOptions(other.value);
    await eventually(() => askedFor.at(-1)?.deviceId).toEqual({ exact: other.value });
    // One live track means both that the new microphone is open and that the former one was
    // closed.
    await eventually(liveTracks).toBe(1);

    await screen.unmount();
    // Looks at once, without polling: the tracks must be stopped by the time the screen is gone.
    expect(liveTracks()).toBe(0);
  });

  it('closes a microphone that opens after the settings were closed', async () => {
    const screen = await show();
    await screen.getByRole('button', { name: 'Тест микрофона' }).click();
    await screen.unmount();
    // Waits for the microphone to come first. Before that no track is live anyway, and the next
    // line would prove nothing.
    await eventually(() => opened.length).toBe(1);
    await eventually(liveTracks).toBe(0);
  });

  it('says that the chosen microphone is gone, and keeps it chosen until another one is', async () => {
    // No device has this id, so the browser itself turns the request down.
    chosenDevices.set({ inputId: 'left at home' });
    const screen = await show();
    await screen.getByRole('button', { name: 'Тест микрофона' }).click();
    await expect.element(screen.getByRole('alert')).toHaveTextContent('Микрофон не найден или отключён.');
    expect(liveTracks()).toBe(0);
    const inputs = screen.getByRole('combobox', { name: 'Микрофон' });
    // The list must still show the missing id, although only a disabled option can carry it.
    await expect.element(inputs).toHaveValue('left at home');
    await inputs.selectOptions('default');
    expect(chosenDevices.getState().inputId).toBe('default');
  });

  it.each([
    ['NotAllowedError', 'Доступ к микрофону запрещён. Разрешите микрофон в настройках.'],
    ['NotFoundError', 'Микрофон не найден или отключён.'],
    ['NotReadableError', 'Не удалось запустить тест микрофона.'],
  ])('explains %s', async (name, text) => {
    vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockRejectedValue(new DOMException('', name));
    const screen = await show();
    await screen.getByRole('button', { name: 'Тест микрофона' }).click();
    await expect.element(screen.getByRole('alert')).toHaveTextContent(text);
    // The same words must stand in two places, in the card and in the notice.
    expect(noticeStore.getState()?.text).toBe(text);
  });

  it('says so where there is no way to a microphone', async () => {
    // Browsers leave `mediaDevices` undefined on pages without a secure context.
    vi.spyOn(navigator, 'mediaDevices', 'get').mockReturnValue(undefined as never);
    const screen = await show();
    await screen.getByRole('button', { name: 'Тест микрофона' }).click();
    await expect.element(screen.getByRole('alert')).toHaveTextContent('Браузер не поддерживает запись с микрофона.');
  });
});

it('keeps what is chosen', async () => {
  const players = vi.fn();
  // Set before anything is chosen, as an event that has passed can't be heard later.
  addEventListener('qel-audio-output-changed', players, { once: true });
  const screen = await show();
  const outputs = screen.getByRole('combobox', { name: 'Вывод звука' });
  await eventually(() => outputs.getByRole('option').elements().length).toBeGreaterThan(1);
  const speaker = (outputs.getByRole('option').elements()[1] as HTMLOptionElement).value;
  await outputs.selectOptions(speaker);
  expect(players.mock.lastCall?.[0].detail).toBe(speaker);

  await screen.getByText('Макс 100%').click();
  await expect.element(screen.getByText('Шумоподавление RNNoise (100%)')).toBeVisible();
  await screen.getByRole('switch', { name: 'Шумоподавление в настройках звука' }).click();
  await expect.element(screen.getByText('Шумоподавление RNNoise (выкл)')).toBeVisible();
  await screen.getByRole('slider', { name: 'Громкость вывода' }).fill('140');
  await expect.element(screen.getByText('Громкость: 140%')).toBeVisible();
  const cameras = screen.container.querySelector('[data-qel-default-cam-calls]');
  // Both camera rows have the same two buttons, so the search begins at the row for calls.
  cameras?.querySelector<HTMLElement>('[data-facing="environment"]')?.click();

  // The storage holds texts, hence `'100'` and `'false'`. Other keys may be there too, as only
  // these are compared.
  expect({ ...localStorage }).toMatchObject({
    qel_audio_output: speaker,
    qel_m_ns_level: '100',
    qel_noise_suppression: 'false',
    qel_m_volume: '140',
    qel_call_default_camera: 'environment',
  });
});
