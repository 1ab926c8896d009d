// Implements the part of the maps service's API that pages use, on top of Leaflet and this server's town.
// Sent after Leaflet itself in one script; a page needs nothing else.
(() => {
  const L = window.L;
  const home = new URL('..', document.currentScript.src).href.replace(/\/$/, '');
  const style = document.createElement('style');
  style.textContent = '/* LEAFLET STYLES */';
  document.head.append(style);

  class TownMap {
    constructor(element, { center, zoom }) {
      const map = L.map(element, { center, zoom, zoomControl: false, maxZoom: 19 });
      map.getPane('tilePane').classList.add('ground-pane'); // pages darken it by this class name
      map.attributionControl.setPrefix('Вымышленный город').getContainer().classList.add('copyrights-pane');
      L.tileLayer(`${home}/tile/{z}/{x}/{y}`, { maxZoom: 19 }).addTo(map);
      this.events = { add: (name, listener) => map.on(name === 'actionend' ? 'moveend' : name, listener) };
      this.geoObjects = { add: ({ layer }) => layer.addTo(map) };
      this.getCenter = () => [map.getCenter().lat, map.getCenter().lng];
      this.getZoom = () => map.getZoom();
      this.setCenter = (point, zoom = map.getZoom(), { duration = 0 } = {}) => {
        map.setView(point, zoom, { animate: duration > 0, duration: duration / 1000 });
        return Promise.resolve();
      };
    }
  }

  class Placemark {
    constructor(point, _properties, { preset } = {}) {
      const color = preset === 'islands#geolocationIcon' ? '#1e88e5' : '#e53935';
      this.layer = L.circleMarker(point, {
        radius: 9,
        color: '#fff',
        weight: 3,
        fillColor: color,
        fillOpacity: 1,
      });
      this.geometry = { setCoordinates: (next) => this.layer.setLatLng(next) };
    }
  }

  async function geocode([latitude, longitude]) {
    const response = await fetch(`${home}/address?latitude=${latitude}&longitude=${longitude}`);
    const { address } = await response.json();
    return { geoObjects: { get: (index) => (index === 0 ? { getAddressLine: () => address } : null) } };
  }

  window.ymaps = { Map: TownMap, Placemark, geocode, ready: (done) => Promise.resolve().then(done) };
})();
