// The last page of a way into class that the client itself leads: the room fills the window from here on.
const { bvManager, localData } = window.ZI2Dodeve;
const { roomUrl } = JSON.parse(localData.get('roomUrlConfig'));

bvManager.createBrowserView({
  name: 'room',
  url: roomUrl,
  bounding: { x: 0, y: 0, width: window.innerWidth, height: window.innerHeight },
});
