/** Scripts that native web views run in the page. In browsers the page talks to the client itself. */

/** Runs before the page's own scripts. Adds the bridge, scroll reports and media permission requests. */
export const NATIVE_BRIDGE_SCRIPT = `(function () {
  if (window.__kpBridge) return;
  window.__kpBridge = true;
  function post(eventType, eventData) {
    try {
      window.ReactNativeWebView.postMessage(JSON.stringify({ eventType: eventType, eventData: eventData }));
    } catch (error) {}
  }
  window.TelegramWebviewProxy = window.KestrupWebviewProxy = { postEvent: post };

  var touchedElement = null;
  var wasAtTop = null;
  function reportScroll() {
    var isAtTop = !(window.scrollY > 0);
    for (var element = touchedElement; element; element = element.parentElement) {
      if (element.scrollTop > 0) isAtTop = false;
    }
    if (isAtTop === wasAtTop) return;
    wasAtTop = isAtTop;
    post('__kp_scroll', JSON.stringify({ at_top: isAtTop }));
  }
  if (window === window.top) {
    document.addEventListener('touchstart', function (event) {
      touchedElement = event.target;
      reportScroll();
    }, { capture: true, passive: true });
    document.addEventListener('scroll', reportScroll, { capture: true, passive: true });
    document.addEventListener('DOMContentLoaded', reportScroll);
  }

  var devices = navigator.mediaDevices;
  if (!devices || !devices.getUserMedia) return;
  var getUserMedia = devices.getUserMedia.bind(devices);
  var lastRequestId = 0;
  var pendingRequests = {};
  devices.getUserMedia = function (constraints) {
    return new Promise(function (resolve, reject) {
      var id = ++lastRequestId;
      pendingRequests[id] = function (isAllowed) {
        if (isAllowed) getUserMedia(constraints).then(resolve, reject);
        else reject(new DOMException('Permission denied', 'NotAllowedError'));
      };
      var kinds = constraints || {};
      post('__kp_media_request', JSON.stringify({ id: id, video: !!kinds.video, audio: !!kinds.audio }));
    });
  };
  window.__kpMediaAnswer = function (id, isAllowed) {
    var finishRequest = pendingRequests[id];
    delete pendingRequests[id];
    if (finishRequest) finishRequest(isAllowed);
  };
})();`;

/** Wraps code to run in the page. Checks the origin: another page may have loaded in the meantime. */
const wrapForPage = (body: string, origin?: string) =>
  `(function () {
  ${origin === undefined ? '' : `if (location.origin !== ${JSON.stringify(origin)}) return;`}
  try { ${body} } catch (error) {}
})(); true;`;

/**
 * Delivers an event to the page, only once if both names refer to the same bridge object. Without an origin,
 * any page in the view receives the event.
 */
export function receiveEventScript(eventType: string, eventData: object | null = null, origin?: string) {
  const call = `receiveEvent(${JSON.stringify(eventType)}, ${JSON.stringify(eventData)})`;
  return [
    wrapForPage(`window.Telegram.WebView.${call};`, origin),
    wrapForPage(
      `if (!window.Telegram || window.Kestrup.WebView !== window.Telegram.WebView) window.Kestrup.WebView.${call};`,
      origin,
    ),
  ].join('\n');
}

export const mediaResponseScript = (id: number, isAllowed: boolean, origin: string) =>
  wrapForPage(`window.__kpMediaAnswer(${id}, ${isAllowed});`, origin);
