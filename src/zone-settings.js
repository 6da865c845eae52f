// Zone.js reads it when it starts. Handlers like `image.onload` then redraw nothing by themselves, as listeners and promises do:
// to watch all of them takes as long as the rest of its start.
Object.assign(window, { __Zone_disable_on_property: true });
