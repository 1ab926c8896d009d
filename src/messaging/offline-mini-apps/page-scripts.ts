/** Scripts that run inside the pages of mini apps: they collect what a copy needs, and serve it offline. */

/** Both scripts identify a request by the arguments of the page's `fetch` call. */
const READ_REQUEST = `function read(input, options) {
    var method = (options && options.method) || (input && input.method) || 'GET';
    var url = new URL(input instanceof Request ? input.url : input, document.baseURI);
    return { isOwnGet: /^get$/i.test(method) && url.origin === location.origin, key: url.pathname + url.search };
  }`;

/** Runs in the live page and posts what it fetches. */
export const captureScript = (maxBytes: number) => `(function () {
  if (window.__kpCapture || !window.fetch) return;
  window.__kpCapture = true;
  ${READ_REQUEST}
  async function capture(request, response) {
    var reader = response.body.getReader();
    var text = '';
    for (var size = 0; ; ) {
      var piece = await reader.read();
      if (piece.done) break;
      size += piece.value.length;
      if (size > ${maxBytes}) return reader.cancel();
      for (var start = 0; start < piece.value.length; start += 8192) {
        text += String.fromCharCode.apply(null, piece.value.subarray(start, start + 8192));
      }
    }
    var mime = response.headers.get('Content-Type') || '';
    window.ReactNativeWebView.postMessage(
      JSON.stringify({ kpCache: 'put', key: request.key, mime: mime, b64: btoa(text) })
    );
  }
  var fetch = window.fetch;
  window.fetch = function (input, options) {
    var pendingResponse = fetch.apply(this, arguments);
    try {
      var request = read(input, options);
      if (request.isOwnGet) {
        pendingResponse.then(function (response) {
          if (response.ok) return capture(request, response.clone());
        }).catch(function () {});
      }
    } catch (error) {}
    return pendingResponse;
  };
})();`;

/** Runs in a copy and answers the page's `fetch` calls with the stored responses. */
export const offlineFetchScript = (
  responses: Record<string, [mime: string, base64: string]>,
) => `(function () {
  var stored = ${JSON.stringify(responses).replace(/</g, '\\u003c')};
  ${READ_REQUEST}
  var fetch = window.fetch;
  window.fetch = function (input, options) {
    try {
      var request = read(input, options);
      var found = request.isOwnGet && stored[request.key];
      if (found) {
        var bytes = Uint8Array.from(atob(found[1]), function (letter) { return letter.charCodeAt(0); });
        var headers = { 'Content-Type': found[0] };
        return Promise.resolve(new Response(bytes, { status: 200, headers: headers }));
      }
    } catch (error) {}
    return fetch.apply(this, arguments);
  };
})();`;
