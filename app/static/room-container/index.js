// The last page when the client itself leads the pupil into class. From here on, the room fills the window.
const { bvManager, localData } = window.ZI2Dodeve;
const { roomUrl } = JSON.parse(localData.get('roomUrlConfig'));

bvManager.createBrowserView({
  name: 'room',
  url: roomUrl,
  bounding: { x: 0, y: 0, width: window.innerWidth, height: window.innerHeight },
});
