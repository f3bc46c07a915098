// Lets bricks fall on a table and takes a quick picture of them; scenes.py calls it. Lengths are studs, z is up.
#include <algorithm>
#include <btBulletDynamicsCommon.h>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <embree3/rtcore.h>
#include <memory>
#include <vector>

struct Vec {
  float x, y, z;
  Vec operator+(Vec b) const { return {x + b.x, y + b.y, z + b.z}; }
  Vec operator-(Vec b) const { return {x - b.x, y - b.y, z - b.z}; }
  Vec operator*(Vec b) const { return {x * b.x, y * b.y, z * b.z}; }
  Vec operator*(float s) const { return {x * s, y * s, z * s}; }
  Vec &operator+=(Vec b) { return *this = *this + b; }
};
static float dot(Vec a, Vec b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
static Vec cross(Vec a, Vec b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }
static Vec unit(Vec a) { return a * (1 / std::sqrt(dot(a, a) + 1e-20f)); }

struct Chance {
  uint32_t state;
  float operator()() {
    state = state * 747796405u + 2891336453u;
    uint32_t word = ((state >> ((state >> 28) + 4)) ^ state) * 277803737u;
    return (((word >> 22) ^ word) >> 8) * (1.f / 16777216.f);
  }
};

// ---------------------------------------------------------------- parts

struct Part {
  std::vector<float> corners, normals; // three of each a triangle
  std::vector<uint8_t> rubber;
  std::unique_ptr<btConvexHullShape> hull;
  btVector3 size;
  RTCScene scene;
};
static RTCDevice device;
static std::vector<Part> parts;

extern "C" void add_part(const float *corners, const float *normals, const uint8_t *rubber, int triangles, const float *hull, int points) {
  if (!device) device = rtcNewDevice("threads=1");
  parts.emplace_back();
  Part &part = parts.back();
  part.corners.assign(corners, corners + triangles * 9);
  part.corners.resize(triangles * 9 + 4);
  part.normals.assign(normals, normals + triangles * 9);
  part.rubber.assign(rubber, rubber + triangles);
  part.hull = std::make_unique<btConvexHullShape>();
  btVector3 low(1e9, 1e9, 1e9), high = -low;
  for (int i = 0; i < points; i++) {
    btVector3 point(hull[i * 3], hull[i * 3 + 1], hull[i * 3 + 2]);
    part.hull->addPoint(point, false);
    low.setMin(point), high.setMax(point);
  }
  part.hull->setMargin(.01);
  part.hull->recalcLocalAabb();
  part.size = high - low;
  RTCGeometry mesh = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_TRIANGLE);
  rtcSetSharedGeometryBuffer(mesh, RTC_BUFFER_TYPE_VERTEX, 0, RTC_FORMAT_FLOAT3, part.corners.data(), 0, 12, triangles * 3);
  auto *index = (uint32_t *)rtcSetNewGeometryBuffer(mesh, RTC_BUFFER_TYPE_INDEX, 0, RTC_FORMAT_UINT3, 12, triangles);
  for (int i = 0; i < triangles * 3; i++) index[i] = i;
  rtcCommitGeometry(mesh);
  part.scene = rtcNewScene(device);
  rtcAttachGeometry(part.scene, mesh);
  rtcReleaseGeometry(mesh);
  rtcCommitScene(part.scene);
}

/// Where the pieces come to rest. start: place (3) and turn (quaternion, 4) of each; rest: 3 x 4 matrices.
extern "C" void drop(int count, const int *number, const float *start, float *rest) {
  btDefaultCollisionConfiguration configuration;
  btCollisionDispatcher dispatcher(&configuration);
  btDbvtBroadphase broadphase;
  btSequentialImpulseConstraintSolver solver;
  btDiscreteDynamicsWorld world(&dispatcher, &broadphase, &solver, &configuration);
  world.setGravity({0, 0, -70});
  btStaticPlaneShape table({0, 0, 1}, 0);
  btRigidBody ground(btRigidBody::btRigidBodyConstructionInfo(0, nullptr, &table));
  ground.setFriction(.6);
  world.addRigidBody(&ground);
  std::vector<std::unique_ptr<btRigidBody>> bodies;
  for (int i = 0; i < count; i++) {
    const float *s = start + i * 7;
    Part &part = parts[number[i]];
    btVector3 inertia, size = part.size;
    float mass = std::max(.3f, float(size.x() * size.y() * size.z()) * .3f);
    part.hull->calculateLocalInertia(mass, inertia);
    btRigidBody::btRigidBodyConstructionInfo made(mass, nullptr, part.hull.get(), inertia);
    made.m_startWorldTransform = btTransform({s[3], s[4], s[5], s[6]}, {s[0], s[1], s[2]});
    made.m_friction = .6, made.m_restitution = .05, made.m_linearDamping = .1, made.m_angularDamping = .8;
    bodies.push_back(std::make_unique<btRigidBody>(made));
    world.addRigidBody(bodies.back().get());
  }
  for (int step = 0; step < 1200; step++) {
    world.stepSimulation(1 / 240., 0);
    if (step % 60 || step < 240) continue;
    if (std::all_of(bodies.begin(), bodies.end(), [](auto &body) { return body->getLinearVelocity().length() < .05 && body->getAngularVelocity().length() < .05; })) break;
  }
  for (int i = 0; i < count; i++) {
    btTransform at = bodies[i]->getWorldTransform();
    for (int r = 0; r < 3; r++) {
      for (int c = 0; c < 3; c++) rest[i * 12 + r * 4 + c] = at.getBasis()[r][c];
      rest[i * 12 + r * 4 + 3] = at.getOrigin()[r];
    }
    world.removeRigidBody(bodies[i].get());
  }
  world.removeRigidBody(&ground);
}

// ---------------------------------------------------------------- tables

static uint32_t hash(uint32_t x, uint32_t y, uint32_t seed) {
  uint32_t h = x * 374761393u + y * 668265263u + seed * 2246822519u;
  h = (h ^ (h >> 13)) * 1274126177u;
  return h ^ (h >> 16);
}
static float lattice(int x, int y, uint32_t seed) { return (hash(x, y, seed) & 0xffffff) * (1.f / 16777216.f); }
static float noise(float x, float y, uint32_t seed) {
  float fx = std::floor(x), fy = std::floor(y);
  int i = fx, j = fy;
  x -= fx, y -= fy;
  x = x * x * (3 - 2 * x), y = y * y * (3 - 2 * y);
  float a = lattice(i, j, seed), b = lattice(i + 1, j, seed), c = lattice(i, j + 1, seed), d = lattice(i + 1, j + 1, seed);
  return a + (b - a) * x + (c - a) * y + (a - b - c + d) * x * y;
}
static float cloud(float x, float y, uint32_t seed) { return .5f * noise(x, y, seed) + .3f * noise(x * 2.3f, y * 2.3f, seed + 1) + .2f * noise(x * 5.1f, y * 5.1f, seed + 2); }
static float folded(float v) { return std::fabs(v - 2 * std::floor(v / 2 + .5f)); }

enum Pattern { plain, planks, weave, marble, checks, carpet, dots, stripes, print }; // as in scenes.py

struct Table {
  float pattern, turn, scale, strength;
  Vec low, middle, high;
  Vec at(float x, float y, uint32_t seed) const {
    float c = std::cos(turn), s = std::sin(turn), u = (x * c + y * s) * scale, v = (-x * s + y * c) * scale, t = .5f;
    switch (int(pattern)) {
    case plain: t = .6f * noise(u * .3f, v * .3f, seed) + .4f * noise(u * 7, v * 7, seed + 1); break;
    case planks: {
      float row = std::floor(v / 13), own = lattice(row, 7, seed), edge = v / 13 - row;
      uint32_t k = seed + int(row) * 17;
      t = .3f * folded(noise(u * .05f + own * 9, v * .5f, k) * 7) + .35f * noise(u * .35f, v * 7, k + 1) + .2f * noise(u * .9f, v * 19, k + 2) + .2f * own - .05f;
      if (edge < .006f || edge > .994f) t -= .5f;
      break;
    }
    case weave: {
      float a = .5f + .5f * std::sin(u * 13 + 2 * noise(u, v, seed)), b = .5f + .5f * std::sin(v * 13 + 2 * noise(v, u, seed));
      t = .5f * a * b + .3f * noise(u * 1.6f, v * 9, seed) + .2f * noise(u * 9, v * 1.6f, seed + 4);
      break;
    }
    case marble: t = .3f + .7f * std::pow(folded(cloud(u * .12f, v * .12f, seed) * 6), .4f) * cloud(u * .3f, v * .3f, seed + 9); break;
    case checks: t = .2f + .6f * ((int(std::floor(u * .12f)) + int(std::floor(v * .12f))) & 1) + .1f * noise(u * 4, v * 4, seed); break;
    case carpet: t = .3f * noise(u * .5f, v * .5f, seed) + .7f * noise(u * 4, v * 4, seed + 1) * noise(u * 11, v * 11, seed + 2) * 1.6f; break;
    case dots: {
      float i = std::floor(u * .25f), j = std::floor(v * .25f), r = std::hypot(u * .25f - i - .3f - .4f * lattice(i, j, seed), v * .25f - j - .3f - .4f * lattice(i, j, seed + 1));
      t = r < .1f + .18f * lattice(i, j, seed + 2) ? .9f : .2f + .1f * noise(u * 6, v * 6, seed);
      break;
    }
    case stripes: t = (folded(v * .3f) > .6f ? .85f : folded(v * .3f) > .5f ? .2f : .45f) + .12f * noise(u * 5, v * 5, seed); break;
    case print: { // rows of something like words
      float row = std::floor(v * 1.6f), in = v * 1.6f - row, word = noise(u * 2.5f, row * 7, seed), letter = noise(u * 14, v * 9, seed + 3);
      t = in > .3f && in < .75f && word > .38f && letter > .45f && std::fmod(std::fabs(row), 9) > 1 ? .0f : .85f;
      break;
    }
    }
    t = std::min(1.f, std::max(0.f, .5f + (t - .5f) * strength)) * 2;
    return t < 1 ? low + (middle - low) * t : middle + (high - middle) * (t - 1);
  }
};

/// What scenes.py decides about a picture. All are floats, so that both sides lay them out alike.
struct Setting {
  Vec eye, right, up, back;
  float focus; // in pixels
  Table table, second;
  Vec edge; // beyond this line (x * edge.x + y * edge.y > edge.z) lies the second table
  Vec sky, horizon;
  struct { Vec middle, across, along, light; } windows[2];
  float gloss, table_gloss;
};

// ---------------------------------------------------------------- light

struct Photographer {
  const Setting &set;
  RTCScene scene;
  const int *number;
  const float *place;
  const Vec *colour;
  const uint8_t *clear;
  uint32_t seed;
  Chance chance;
  bool any_clear;

  struct Hit { int piece; Vec at, normal, colour; bool clear, rubber; };

  Vec sky(Vec way) const { return set.horizon + (set.sky - set.horizon) * std::min(1.f, std::max(0.f, way.z / .8f)); }

  bool meet(Vec from, Vec way, Hit &hit) const {
    RTCRayHit ray{};
    ray.ray = {from.x, from.y, from.z, 1e-3f, way.x, way.y, way.z, 0, 1e9f, 0xffffffffu, 0, 0};
    ray.hit.geomID = ray.hit.instID[0] = RTC_INVALID_GEOMETRY_ID;
    RTCIntersectContext context;
    rtcInitIntersectContext(&context);
    rtcIntersect1(scene, &context, &ray);
    float ground = way.z < -1e-6f ? -from.z / way.z : 1e9f;
    if (ray.hit.geomID == RTC_INVALID_GEOMETRY_ID || ground < ray.ray.tfar) {
      if (ground > 1e8f || ground < 1e-4f) return false;
      Vec at = from + way * ground;
      const Table &table = at.x * set.edge.x + at.y * set.edge.y > set.edge.z ? set.second : set.table;
      hit = {-1, at, {0, 0, 1}, table.at(at.x, at.y, seed), false, false};
      return true;
    }
    int piece = ray.hit.instID[0];
    const Part &part = parts[number[piece]];
    const float *m = place + piece * 12, *n = &part.normals[ray.hit.primID * 9];
    float u = ray.hit.u, v = ray.hit.v;
    auto turned = [m](Vec a) { return unit({m[0] * a.x + m[1] * a.y + m[2] * a.z, m[4] * a.x + m[5] * a.y + m[6] * a.z, m[8] * a.x + m[9] * a.y + m[10] * a.z}); };
    Vec a{n[0], n[1], n[2]}, b{n[3], n[4], n[5]}, c{n[6], n[7], n[8]};
    bool rubber = part.rubber[ray.hit.primID];
    hit = {piece, from + way * ray.ray.tfar, turned(a * (1 - u - v) + b * u + c * v), rubber ? Vec{.012f, .012f, .012f} : colour[piece], clear[piece] && !rubber, rubber};
    return true;
  }

  /// What a window throws on a matt surface, through transparent pieces too.
  Vec windows(Vec at, Vec normal) {
    Vec sum{};
    for (auto &window : set.windows) {
      if (window.light.x <= 0) continue;
      Vec to = window.middle + window.across * (chance() - .5f) + window.along * (chance() - .5f) - at, way = unit(to);
      float slant = dot(normal, way);
      if (slant <= 0) continue;
      auto blocked = [&](uint32_t mask) {
        RTCRay ray{at.x, at.y, at.z, 2e-3f, way.x, way.y, way.z, 0, 1e6f, mask, 0, 0};
        RTCIntersectContext context;
        rtcInitIntersectContext(&context);
        rtcOccluded1(scene, &context, &ray);
        return ray.tfar < 0;
      };
      if (blocked(1)) continue;
      float through = 1;
      if (any_clear && blocked(2)) through = .55f;
      sum += window.light * (slant * through);
    }
    return sum;
  }

  Vec around(Vec normal) {
    float a = 6.2832f * chance(), r = std::sqrt(chance()), z = std::sqrt(1 - r * r);
    Vec x = unit(cross(std::fabs(normal.z) < .9f ? Vec{0, 0, 1} : Vec{1, 0, 0}, normal)), y = cross(normal, x);
    return x * (r * std::cos(a)) + y * (r * std::sin(a)) + normal * z;
  }

  /// Light that reaches a matt surface: from windows, from the sky and from what lies beside it.
  Vec lit(Vec at, Vec normal) {
    Vec sum = windows(at, normal), way = around(normal);
    Hit next;
    if (!meet(at + normal * 1e-3f, way, next)) return sum + sky(way);
    if (dot(next.normal, way) > 0) next.normal = next.normal * -1;
    return sum + next.colour * (windows(next.at, next.normal) + set.sky * .45f);
  }

  Vec mirrored(Vec at, Vec way, float rough) {
    way = unit(way + Vec{chance() - .5f, chance() - .5f, chance() - .5f} * rough);
    Hit next;
    if (meet(at, way, next)) return next.colour * set.sky * .7f;
    Vec sum = sky(way);
    for (auto &window : set.windows) {
      Vec normal = unit(window.middle);
      float far = dot(window.middle - at, normal) / std::max(1e-4f, dot(way, normal));
      Vec off = at + way * far - window.middle;
      float u = dot(off, window.across) / dot(window.across, window.across), v = dot(off, window.along) / dot(window.along, window.along);
      float area = std::sqrt(dot(window.across, window.across) * dot(window.along, window.along)) / dot(window.middle, window.middle);
      if (std::fabs(u) < .5f && std::fabs(v) < .5f) sum += window.light * std::min(50.f, 3.14f / area);
    }
    return sum;
  }

  /// One look along a ray: first hit for the truth, then surface colour, its light, and what shines or comes through.
  void look(Vec from, Vec way, Hit &first, Vec &albedo, Vec &light, Vec &more) {
    Vec tint{1, 1, 1};
    albedo = {0, 0, 0}, light = {0, 0, 0}, more = {0, 0, 0};
    bool plainly = true;
    first.piece = -2;
    for (int bounce = 0; bounce < 14; bounce++) {
      Hit hit;
      if (!meet(from, way, hit)) { more += tint * sky(way); if (!bounce) first.normal = {0, 0, 0}; return; }
      if (!bounce) first = hit;
      bool inside = dot(hit.normal, way) > 0;
      Vec normal = inside ? hit.normal * -1 : hit.normal;
      float slant = std::min(1.f, -dot(normal, way)), shine = .04f + .96f * std::pow(1 - slant, 5.f);
      if (hit.clear) {
        plainly = false;
        auto thin = [](float c) { return std::pow(std::max(c, .012f), .3f); };
        tint = tint * Vec{thin(hit.colour.x), thin(hit.colour.y), thin(hit.colour.z)};
        float ratio = inside ? 1.45f : 1 / 1.45f, rest = 1 - ratio * ratio * (1 - slant * slant);
        if (rest < 0 || chance() < shine) way = way + normal * (2 * slant);
        else way = way * ratio + normal * (ratio * slant - std::sqrt(rest));
        way = unit(way), from = hit.at + way * 1e-3f;
        continue;
      }
      float gloss = hit.piece < 0 ? set.table_gloss : hit.rubber ? .2f : set.gloss;
      Vec glint{};
      if (gloss > 0) glint = mirrored(hit.at + normal * 1e-3f, way + normal * (2 * slant), hit.piece < 0 ? .5f : .16f) * (shine * gloss);
      Vec got = lit(hit.at + normal * 1e-3f, normal);
      if (plainly) albedo = hit.colour, light = got, more = glint;
      else more = more + tint * (hit.colour * got + glint);
      return;
    }
  }
};

/// Smooths noisy light among neighbours of one piece that face one way.
static void smooth(std::vector<Vec> &light, const std::vector<Vec> &normal, const uint8_t *shown, int width, int height) {
  std::vector<Vec> next(light.size());
  for (int step : {1, 2, 4}) {
    for (int y = 0; y < height; y++)
      for (int x = 0; x < width; x++) {
        int i = y * width + x;
        Vec sum = light[i];
        float all = 1;
        for (int dy = -step; dy <= step; dy += step)
          for (int dx = -step; dx <= step; dx += step) {
            int u = x + dx, v = y + dy, j = v * width + u;
            if ((!dx && !dy) || u < 0 || v < 0 || u >= width || v >= height || shown[j] != shown[i] || dot(normal[i], normal[j]) < .97f) continue;
            float weight = dx && dy ? .5f : .75f;
            sum += light[j] * weight, all += weight;
          }
        next[i] = sum * (1 / all);
      }
    light.swap(next);
  }
}

/// picture: linear light; shown: the piece that each pixel shows, from 1; whole: how many pixels each would have if nothing hid it.
extern "C" void photograph(const Setting *set, int count, const int *number, const float *place, const float *colour, const uint8_t *clear, int width, int height, int looks, uint32_t seed, float *picture, uint8_t *shown, int *whole) {
  RTCScene scene = rtcNewScene(device);
  for (int i = 0; i < count; i++) {
    RTCGeometry piece = rtcNewGeometry(device, RTC_GEOMETRY_TYPE_INSTANCE);
    rtcSetGeometryInstancedScene(piece, parts[number[i]].scene);
    rtcSetGeometryTransform(piece, 0, RTC_FORMAT_FLOAT3X4_ROW_MAJOR, place + i * 12);
    rtcSetGeometryMask(piece, clear[i] ? 2 : 1);
    rtcCommitGeometry(piece);
    rtcAttachGeometryByID(scene, piece, i);
    rtcReleaseGeometry(piece);
  }
  rtcCommitScene(scene);
  bool any_clear = std::any_of(clear, clear + count, [](uint8_t c) { return c; });
  Photographer photographer{*set, scene, number, place, (const Vec *)colour, clear, seed, {seed * 9781u + 7}, any_clear};
  size_t pixels = size_t(width) * height;
  std::vector<Vec> albedo(pixels), light(pixels), more(pixels), normal(pixels);
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++) {
      int i = y * width + x;
      for (int look = 0; look < looks; look++) {
        float u = x + (look + photographer.chance()) / looks, v = y + photographer.chance();
        Vec way = unit(set->right * ((u - width * .5f) / set->focus) - set->up * ((v - height * .5f) / set->focus) - set->back), a, l, m;
        Photographer::Hit first;
        photographer.look(set->eye, way, first, a, l, m);
        if (!look) shown[i] = std::max(0, first.piece + 1), normal[i] = first.normal;
        albedo[i] += a * (1.f / looks), light[i] += l * (1.f / looks), more[i] += m * (1.f / looks);
      }
    }
  rtcReleaseScene(scene);
  smooth(light, normal, shown, width, height);
  smooth(more, normal, shown, width, height);
  for (size_t i = 0; i < pixels; i++) ((Vec *)picture)[i] = albedo[i] * light[i] + more[i];

  // How much of each piece there would be to see: its triangles, drawn over each other at half the size.
  std::vector<uint8_t> stamp(pixels / 4 + width, 0);
  for (int p = 0; p < count; p++) {
    const Part &part = parts[number[p]];
    const float *m = place + p * 12;
    int covered = 0;
    for (size_t t = 0; t < part.rubber.size(); t++) {
      float sx[3], sy[3];
      for (int k = 0; k < 3; k++) {
        const float *c = &part.corners[t * 9 + k * 3];
        Vec at = Vec{m[0] * c[0] + m[1] * c[1] + m[2] * c[2] + m[3], m[4] * c[0] + m[5] * c[1] + m[6] * c[2] + m[7], m[8] * c[0] + m[9] * c[1] + m[10] * c[2] + m[11]} - set->eye;
        float away = -dot(at, set->back);
        sx[k] = (width * .5f + set->focus * dot(at, set->right) / away) / 2, sy[k] = (height * .5f - set->focus * dot(at, set->up) / away) / 2;
      }
      float area = (sx[1] - sx[0]) * (sy[2] - sy[0]) - (sx[2] - sx[0]) * (sy[1] - sy[0]);
      if (std::fabs(area) < 1e-9f) continue;
      int x0 = std::max(0.f, std::ceil(std::min({sx[0], sx[1], sx[2]}) - .5f)), x1 = std::min(width / 2 - 1.f, std::floor(std::max({sx[0], sx[1], sx[2]}) - .5f));
      int y0 = std::max(0.f, std::ceil(std::min({sy[0], sy[1], sy[2]}) - .5f)), y1 = std::min(height / 2 - 1.f, std::floor(std::max({sy[0], sy[1], sy[2]}) - .5f));
      for (int y = y0; y <= y1; y++)
        for (int x = x0; x <= x1; x++) {
          float px = x + .5f - sx[0], py = y + .5f - sy[0];
          float b = (px * (sy[2] - sy[0]) - (sx[2] - sx[0]) * py) / area, c = ((sx[1] - sx[0]) * py - px * (sy[1] - sy[0])) / area;
          uint8_t &spot = stamp[y * (width / 2) + x];
          if (b >= 0 && c >= 0 && b + c <= 1 && spot != p + 1) spot = p + 1, covered++;
        }
    }
    whole[p] = covered * 4;
  }
}
