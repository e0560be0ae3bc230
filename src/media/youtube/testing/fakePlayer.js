// Served in place of YouTube's player script. Like that player, it answers every command a moment later.
// The id decides: "error150___" fails with code 150, "lasts3_____" lasts 3 s, any other video 600 s.
(() => {
  // The state codes that the page under test receives as event data.
  const [UNSTARTED, ENDED, PLAYING, PAUSED, BUFFERING] = [-1, 0, 1, 2, 3];

  class Player {
    volume = 100;
    muted = false;
    rate = 1;
    state = UNSTARTED;
    /**
     * The position at the moment #since. While playing, the current time is worked out from both,
     * so no timer has to advance it.
     */
    #position = 0;
    #since = performance.now();
    #endTimer;
    #events;

    constructor(placeholder, { videoId, playerVars, events }) {
      const element = typeof placeholder === 'string' ? document.getElementById(placeholder) : placeholder;
      this.frame = Object.assign(document.createElement('iframe'), { id: element.id });
      this.frame.dataset.qelFakeYoutube = videoId;
      element.replaceWith(this.frame);
      this.videoId = videoId;
      this.#events = events;
      window.fakeYouTubePlayer = this;
      // Waits a turn, so the caller holds the new player before its "ready" arrives.
      setTimeout(() => {
        this.#emit('onReady', null);
        const code = /^error(\d+)/.exec(videoId)?.[1];
        if (code) this.#emit('onError', Number(code));
        else if (playerVars.autoplay) this.playVideo();
      });
    }

    playVideo() {
      if (this.state === PLAYING || this.videoId.startsWith('error')) return;
      // A video that has ended starts over from 0; any other goes on from where it is. Two changes
      // in a row make listeners see buffering and then playing.
      this.#change({ state: BUFFERING, position: this.state === ENDED ? 0 : this.getCurrentTime() });
      this.#change({ state: PLAYING });
    }
    pauseVideo() {
      if (this.state === PLAYING) this.#change({ state: PAUSED });
    }
    /** Only a paused player stays paused: any other starts. */
    seekTo(position) {
      // A paused player skips this and stays paused, without a state event. Any other is buffering
      // afterwards, so the next line sets it to playing.
      if (this.state !== PAUSED) this.#change({ state: BUFFERING });
      this.#change({ position, state: this.state === PAUSED ? PAUSED : PLAYING });
    }
    setPlaybackRate(rate) {
      this.#change({ rate });
    }
    cueVideoById({ videoId, startSeconds }) {
      this.videoId = videoId;
      this.#change({ state: 5, position: startSeconds });
    }
    loadVideoById(video) {
      this.cueVideoById(video);
      this.playVideo();
    }
    setVolume(volume) {
      this.volume = volume;
    }
    mute() {
      this.muted = true;
    }
    unMute() {
      this.muted = false;
    }
    getCurrentTime() {
      // Position 10, set 2 s ago at rate 1.5, gives 13, but never more than the duration.
      const played = this.state === PLAYING ? ((performance.now() - this.#since) / 1000) * this.rate : 0;
      return Math.min(this.#position + played, this.getDuration());
    }
    getDuration() {
      return Number(/^lasts(\d+)/.exec(this.videoId)?.[1] ?? 600);
    }
    getPlayerState() {
      return this.state;
    }
    getVideoData() {
      return { title: `Ролик ${this.videoId}`, author: 'Тестовый канал' };
    }
    getIframe() {
      return this.frame;
    }
    destroy() {
      // Otherwise the end of the video would still be announced after the player is gone.
      clearTimeout(this.#endTimer);
      this.frame.remove();
    }

    /**
     * The defaults are computed before anything is assigned, so the time played so far is counted
     * at the old rate and state. Changing only the rate therefore doesn't move the position.
     */
    #change({ state = this.state, rate = this.rate, position = this.getCurrentTime() }) {
      if (state !== this.state) this.#emit('onStateChange', state);
      Object.assign(this, { state, rate });
      this.#position = position;
      this.#since = performance.now();
      clearTimeout(this.#endTimer);
      if (state !== PLAYING) return;
      const end = () => this.#change({ state: ENDED, position: this.getDuration() });
      // For "lasts3_____" at position 1 and rate 2, the end comes after 1000 ms. Each change sets
      // this timer afresh.
      this.#endTimer = setTimeout(end, ((this.getDuration() - position) / rate) * 1000);
    }

    #emit(name, data) {
      // Listeners run after the command has returned, in the order of the events.
      setTimeout(() => this.#events[name]?.({ target: this, data }));
    }
  }

  // Must be in place before the callback, in which the waiting page looks for the Player.
  window.YT = { Player };
  window.onYouTubeIframeAPIReady?.();
})();
